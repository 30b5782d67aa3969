export interface PinLook {
  readonly isChosen: boolean;
  readonly isFocused: boolean;
}

export const PIN_HEIGHT_PX = 24;

/** Its tip stands at the place itself. */
const PIN = new Path2D("M0 0C-1.5-5-8-9.5-8-15.5A8 8 0 0 1 8-15.5C8-9.5 1.5-5 0 0Z");
const TICK = new Path2D("M-3.4-15.6L-1-13.1L3.6-18.2");
/** So much larger is the pin whose place is shown below the map. */
const FOCUSED_SIZE = 1.4;

const COLORS = { plain: "#ffffff", chosen: "#0b6170", line: "#0b6170", here: "#2468d8" };

export function drawPin(context: CanvasRenderingContext2D, look: PinLook): void {
  if (look.isFocused) context.scale(FOCUSED_SIZE, FOCUSED_SIZE);
  context.fillStyle = look.isChosen ? COLORS.chosen : COLORS.plain;
  context.strokeStyle = look.isChosen ? COLORS.plain : COLORS.line;
  context.lineWidth = 1.5;
  context.fill(PIN);
  context.stroke(PIN);
  if (look.isChosen) {
    context.lineWidth = 2;
    context.stroke(TICK);
    return;
  }
  context.fillStyle = COLORS.line;
  context.beginPath();
  context.arc(0, -15.5, 2.8, 0, 2 * Math.PI);
  context.fill();
}

/** Where the user is. */
export function drawHere(context: CanvasRenderingContext2D): void {
  drawDisc(context, 15, `${COLORS.here}33`);
  drawDisc(context, 8, COLORS.plain);
  drawDisc(context, 5.5, COLORS.here);
}

function drawDisc(context: CanvasRenderingContext2D, radius: number, color: string): void {
  context.fillStyle = color;
  context.beginPath();
  context.arc(0, 0, radius, 0, 2 * Math.PI);
  context.fill();
}
