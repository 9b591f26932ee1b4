; A small system for the HP-67 and HP-97, to see magnetic cards work without their owners' ROMs.
;
; Every key adds 1 to the number on the display. A card that is inserted in W/PRGM takes the registers
; 0 to 33 with it, and the number is in them; in RUN it gives them back.

number    = 1           ; the register that holds it, from digit 7 on: cards take that half alone

; Status bits: 3 is the card reader's yes, 15 a key that is down, 1 a card that is written. The flags of
; the card reader: 10 a card has come, 9 the motor, 0 the motor moves a card, 1 the switch is at RUN,
; 11 the card is written.

          go to start

; C = the address $90 + the digit that the caller loads
reader:   0 -> c[w]
          p <- 1
          load constant 9
          return

start:    0 -> c[w]
          c -> data address
show:     display off
          register -> c number
          c -> a[w]
          0 -> c[w]             ; a 2 in B leaves a place dark
          p <- 6
dark:     load constant 2
          if p # 13
            then go to dark
          b exchange c[w]
          display toggle
wait:     0 -> s 3
          crc fs?c 10           ; a card has come
          if s 3 = 1
            then go to card
          0 -> s 15
          if s 15 = 1
            then go to pressed
          go to wait

pressed:  0 -> c[w]
          p <- 7
          load constant 1
          c -> a[w]
          register -> c number
          decimal
          a + c -> c[w]
          binary
          c -> register number
held:     0 -> s 15
          if s 15 = 1
            then go to held
          go to show

card:     crc sf 9              ; the motor
          0 -> c[w]
          m1 exchange c         ; M1: the next register
          0 -> s 1
          0 -> s 3
          crc fs?c 1
          if s 3 = 1
            then go to read
          1 -> s 1
          crc sf 11
write:    m1 -> c
          c -> data address
          data -> c
          c -> a[w]
          jsb reader
          load constant 9
          c -> data address
          a exchange c[w]
          c -> data
          go to next
read:     jsb reader
          load constant 11
          c -> data address
          data -> c
          c -> a[w]
          m1 -> c
          c -> data address
          a exchange c[w]
          c -> data
next:     m1 -> c
          c + 1 -> c[x]
          m1 exchange c
          0 -> s 3
          crc fs?c 0
          0 -> c[w]
          if s 3 = 1
            then go to more
          crc fs?c 9            ; the motor stops
          crc fs?c 11
          go to start
more:     if s 1 = 1
            then go to write
          go to read
