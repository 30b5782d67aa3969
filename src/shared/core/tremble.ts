/** A hand that only taps, clicks or stays somewhere still moves this much. */
export const TREMBLE_PX = 10;
