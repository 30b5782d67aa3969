import { Fragment, type Key, type ReactNode } from "react";
import { useWasNearScreen } from "../useIsNearScreen.ts";

const BATCH_SIZE = 50;
/** The approximate height of a row. */
const ROW_HEIGHT_PX = 72;

type Props<Row> = {
  rows: readonly Row[];
  /** By default, the key of a row is its index. */
  getKey?: (row: Row) => Key;
  /** Whether the list starts below the visible part of the page. Its first rows are then drawn later, too. */
  isBelowScreen?: boolean;
  /** Whether new rows are added at the end. The last rows are then always drawn. */
  growsAtEnd?: boolean;
  /** Draws a row as an `li`. */
  children: (row: Row) => ReactNode;
};

/**
 * The rows of a list that may have thousands. Rows far from the screen are only drawn when they come near.
 */
export function LazyRows<Row>(props: Props<Row>) {
  const { rows, getKey, isBelowScreen = false, growsAtEnd = false, children } = props;
  const batchStarts = Array.from(
    { length: Math.ceil(rows.length / BATCH_SIZE) },
    (_, at) => at * BATCH_SIZE,
  );
  return batchStarts.map((start) => {
    const batch = rows.slice(start, start + BATCH_SIZE);
    const draw = () =>
      batch.map((row, index) => <Fragment key={getKey?.(row) ?? index}>{children(row)}</Fragment>);
    const isDrawnAtOnce =
      (start === 0 && !isBelowScreen) || (growsAtEnd && start + BATCH_SIZE >= rows.length);
    return <Batch key={start} isDrawnAtOnce={isDrawnAtOnce} count={batch.length} draw={draw} />;
  });
}

type BatchProps = { isDrawnAtOnce: boolean; count: number; draw: () => ReactNode };

function Batch({ isDrawnAtOnce, count, draw }: BatchProps) {
  const [ref, isNear] = useWasNearScreen(isDrawnAtOnce);
  return isNear ? (
    draw()
  ) : (
    <li ref={ref} aria-hidden style={{ blockSize: count * ROW_HEIGHT_PX }} />
  );
}
