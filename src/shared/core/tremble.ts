/** Pointers may move this far during a tap, a click or a long press. */
export const TREMBLE_PX = 10;
