; Keeps programs as an HP-25 does: keys become steps, SST and BST walk through them, GTO finds one,
; and f PRGM clears them. It computes nothing. Windows that read and write programs can be tried on it
; without anybody's ROM.
;
; M1: the step that is shown, in digits 13 and 12.
; M2: keycodes of the step being keyed, each two digits and a blank from digit 0 on.
; Data registers $01 to $49 hold the steps like M2; $00 is blank.

; Status 11: a step is shown. Status 6 to 10 say what the next key is: one after f, one after STO, the
; last of a step, and the two digits of GTO.
blank    = 15
table    = 1            ; the ROM with a word for each key

        binary
        delayed rom 2
        go to clear_all

; What the switch asks for: a step, or 0.00.
redraw: display off
        0 -> b[w]
        0 -> s 5
        nop
        if s 5 = 1
          then go to step
        0 -> s 11
        0 -> c[w]
        0 - c - 1 -> c[w]
        p <- 12
        load constant 0
        load constant 0
        load constant 0
        c -> a[w]
        0 -> c[w]
        p <- 12
        load constant 1
        b exchange c[w]
        go to shown

step:   1 -> s 11
        display off
        0 -> b[w]
        jsb  address
        data -> c
        c -> a[w]
        shift left a[w]
        shift left a[w]
        m1 -> c
        p <- 13
        c -> a[p]
        p <- 12
        c -> a[p]
        p <- 11
        load constant blank
        p <- 11
        c -> a[p]
shown:  display toggle
released: 0 -> s 15
        if s 15 = 1
          then go to released

idle:   0 -> s 5
        nop
        if s 5 = 1
          then go to programs
        if s 11 = 1
          then go to redraw
        go to keys
programs: if 0 = s 11
          then go to redraw
keys:   if s 15 = 1
          then go to pressed
        go to idle

pressed: display off
        if s 6 = 1
          then go to shifted
        if s 7 = 1
          then go to stored
        if s 8 = 1
          then go to one
        if s 9 = 1
          then go to tens
        if s 10 = 1
          then go to units
        0 -> c[w]
        0 - c - 1 -> c[w]
        m2 exchange c
        delayed rom table
        keys -> rom address

; Another keycode of the step.
append: m2 -> c
        c -> a[w]
        shift left a[w]
        shift left a[w]
        shift left a[w]
        keys -> a
        0 -> c[w]
        p <- 0
        load constant blank
        p <- 0
        c -> a[p]
        a exchange c[w]
        m2 exchange c
        0 -> a[w]
        keys -> a
        0 -> c[w]
        p <- 2
        return

f:      jsb  append
        1 -> s 6
        go to redraw
shifted: 0 -> s 6
        jsb  append             ; p is 2, and the key in A
        load constant 3
        load constant 2
        a - c -> c[x]
        if c[x] = 0
          then go to clear
        0 -> c[w]
        p <- 2
        load constant 1
        load constant 1
        if a >= c[x]
          then go to formats
        go to write
formats: p <- 2
        load constant 1
        load constant 4
        if a >= c[x]
          then go to write
        go to more

sto:    jsb  append
        1 -> s 7
        go to redraw
stored: 0 -> s 7
        jsb  append
        load constant 4
        if a >= c[x]
          then go to more
        go to write

prefix: jsb  append
more:   1 -> s 8
        go to redraw
one:    0 -> s 8
        jsb  append
        go to write

gto:    jsb  append
        1 -> s 9
        go to redraw
tens:   0 -> s 9
        1 -> s 10
        jsb  append
        go to redraw
units:  0 -> s 10
        m2 -> c
        c -> a[w]
        p <- 2
        shift left a[wp]
        a exchange c[w]
        0 -> a[w]
        keys -> a
        a exchange c[w]
        p <- 1
        c -> a[p]
        p <- 0
        load constant blank
        p <- 0
        c -> a[p]
        a exchange c[w]
        m2 exchange c
        delayed rom 2
        go to jump

; Behind the step that is shown, unless a program runs.
write:  if 0 = s 11
          then go to redraw
        jsb  advance
        jsb  address
        m2 -> c
        c -> data
        go to redraw

; The data register of the step in M1.
address: m1 -> c
        c -> a[w]
        rotate left a
        rotate left a
        a exchange c[w]
        c -> data address
        return

clear:  if 0 = s 11
          then go to redraw
        delayed rom 2
        go to clear_all
sst:    jsb  advance
        go to step
advance: delayed rom 2
        go to next

        org  table*256          ; digits have codes from 0 on
        go to to_one
        go to to_one
        go to to_one
        go to to_one
        go to to_one
        go to to_one
        go to to_one
        go to to_one
        go to to_one
        go to to_one
to_one: delayed rom 0
        go to one

        org  table*256+$11
        go to to_sst
        go to to_bst
        go to to_gto
        go to to_f
        go to to_prefix         ; g
to_sst: delayed rom 0
        go to sst
to_bst: delayed rom 2
        go to back
to_gto: delayed rom 0
        go to gto
to_f:   delayed rom 0
        go to f

        org  table*256+$21
        go to to_one
        go to to_one
        go to to_sto
        go to to_prefix         ; RCL
        go to to_one
to_sto: delayed rom 0
        go to sto
to_prefix: delayed rom 0
        go to prefix

        org  table*256+$31
        go to to_one
        go to to_one
        go to to_one
        go to to_one
        org  table*256+$41
        go to to_one
        org  table*256+$51
        go to to_one
        org  table*256+$61
        go to to_one
        org  table*256+$71
        go to to_one
        nop
        go to to_one
        go to to_one

        org  2*256
; The step behind the last one is 00.
next:   m1 -> c
        c -> a[w]
        0 -> c[w]
        p <- 12
        load constant 1
        decimal
        a + c -> a[w]
        binary
        0 -> c[w]
        p <- 13
        load constant 5
        if a >= c[s]
          then go to first
        go to found
first:  0 -> a[w]
found:  a exchange c[w]
        m1 exchange c
        return

back:   m1 -> c
        c -> a[w]
        0 -> c[w]
        p <- 12
        load constant 1
        if a[w] # 0
          then go to before
        p <- 13
        load constant 5
        load constant 0
        c -> a[w]
        0 -> c[w]
        p <- 12
        load constant 1
before: decimal
        a - c -> a[w]
        binary
        a exchange c[w]
        m1 exchange c
        delayed rom 0
        go to step

; GTO with a step's number: an instruction in program mode, else it goes there.
jump:   if 0 = s 11
          then go to there
        delayed rom 0
        go to write
there:  m2 -> c
        c -> a[w]
        p <- 11
rotate: rotate left a
        p - 1 -> p
        if p # 0
          then go to rotate
        p <- 11
        0 -> a[wp]
        a exchange c[w]
        m1 exchange c
        delayed rom 0
        go to redraw

; All steps become GTO 00.
clear_all: 0 -> c[w]
        c -> data address
        m1 exchange c
        0 -> c[w]
        0 - c - 1 -> c[w]
        c -> data
        p <- 5
        load constant 1
        load constant 3
        load constant blank
        load constant 0
        load constant 0
        m2 exchange c
fill:   jsb  next
        m1 -> c
        if c[w] = 0
          then go to filled
        c -> a[w]
        rotate left a
        rotate left a
        a exchange c[w]
        c -> data address
        m2 -> c
        c -> data
        go to fill
filled: delayed rom 0
        go to redraw
