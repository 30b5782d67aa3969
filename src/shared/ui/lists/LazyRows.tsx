import { Fragment, type Key, type ReactNode } from "react";
import { useWasNearScreen } from "../useIsNearScreen.ts";

const BATCH = 50;
/** The approximate height of a row. */
const ROW_PX = 72;

type Props<Row> = {
  rows: readonly Row[];
  /** By default, the key of a row is its index. */
  keyOf?: (row: Row) => Key;
  /** Whether the list starts below the visible part of the page. Its first rows are then drawn later, too. */
  isBelow?: boolean;
  /** Whether new rows are added at the end. The last rows are then always drawn. */
  growsAtEnd?: boolean;
  /** Draws a row as an `li`. */
  children: (row: Row) => ReactNode;
};

/**
 * The rows of a list that may have thousands. Rows far from the screen are only drawn when they come near.
 */
export function LazyRows<Row>(props: Props<Row>) {
  const { rows, keyOf, isBelow = false, growsAtEnd = false, children } = props;
  const firsts = Array.from({ length: Math.ceil(rows.length / BATCH) }, (_, at) => at * BATCH);
  return firsts.map((first) => {
    const batch = rows.slice(first, first + BATCH);
    const draw = () =>
      batch.map((row, index) => <Fragment key={keyOf?.(row) ?? index}>{children(row)}</Fragment>);
    const isWanted = (first === 0 && !isBelow) || (growsAtEnd && first + BATCH >= rows.length);
    return <Batch key={first} isWanted={isWanted} count={batch.length} draw={draw} />;
  });
}

type BatchProps = { isWanted: boolean; count: number; draw: () => ReactNode };

function Batch({ isWanted, count, draw }: BatchProps) {
  const [place, isNear] = useWasNearScreen(isWanted);
  return isNear ? draw() : <li ref={place} aria-hidden style={{ blockSize: count * ROW_PX }} />;
}
