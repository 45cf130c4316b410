/** Dollars per work kilometre for the kilometre deduction. */
export const ATO_RATE = 0.88;
