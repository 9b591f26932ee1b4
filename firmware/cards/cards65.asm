; What an HP-65 needs to be switched on: its cards go through the reader without microcode. The display
; shows a zero.
          clear registers
          0 -> c[w]
          c - 1 -> c[w]         ; a 9 in B leaves a place dark
          12 -> p
          load constant 2       ; and a 2 sets the point
          b exchange c[w]
          0 -> a[w]
          display toggle
wait:     if s0 = 0
          go to wait
          0 -> s0
          go to wait
