/** Pointers may move this far during a tap, a click or a long press. */
export const TAP_TOLERANCE_PX = 10;
