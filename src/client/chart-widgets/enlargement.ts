/** What a page gives a chart, in pixels. */
export interface Room {
  readonly width: number;
  readonly height: number;
  /** How much larger than usual the user wants text. */
  readonly textScale: number;
}

interface Needs {
  /** Letters grow with the user's size of text as long as the chart keeps this much room. */
  readonly least: Omit<Room, "textScale">;
  /** In more room than this, they grow along with the chart. */
  readonly ample: Omit<Room, "textScale">;
}

export const CHART_NEEDS: Needs = {
  least: { width: 240, height: 140 },
  ample: { width: 840, height: 380 },
};
/** One value needs less. */
export const GAUGE_NEEDS: Needs = {
  least: { width: 110, height: 70 },
  ample: { width: 480, height: 270 },
};

/** So many members stand side by side in ample room. More of them need more, or some would be hidden. */
const MEMBERS_IN_AMPLE_ROOM = 20;

const MOST_BY_ROOM = 2;

/**
 * How much larger than usual a chart is drawn: for people who need large letters, and where it has the
 * screen to itself, as those who are shown it there often sit far away.
 */
export function enlargementIn(room: Room, { least, ample }: Needs, members: number): number {
  const timesIn = ({ width, height }: Needs["least"]) =>
    Math.min(room.width / width, room.height / height);
  const byRoom = timesIn(ample) / Math.max(members / MEMBERS_IN_AMPLE_ROOM, 1);
  const byText = Math.min(room.textScale, timesIn(least));
  return Math.max(Math.min(byRoom, MOST_BY_ROOM), byText, 1);
}
