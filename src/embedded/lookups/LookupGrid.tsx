import { Fragment, useRef } from "react";
import { useRowsInView } from "../controls/lists/useRowsInView.ts";
import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";
import type { LookupEntry } from "./lookups.ts";

/** Must be the same as in the style sheet. */
const ROW_PX = 24;
/** Used until the real height of the grid has been measured. */
const ESTIMATED_GRID_PX = 600;

type Props = {
  /** The name of the grid for screen readers. */
  label: string;
  entries: readonly LookupEntry[];
};

/** Lists the dates of a lookup. There may be many years, so only the visible rows are drawn. */
export function LookupGrid({ label, entries }: Props) {
  const texts = useEmbeddedTexts();
  const grid = useRef<HTMLElement>(null);
  const { rows, gapBelowPx } = useRowsInView({
    count: entries.length,
    estimatedRowPx: ROW_PX,
    focusedIndex: -1,
    getScroller: () => grid.current,
    estimatedListPx: ESTIMATED_GRID_PX,
  });
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: lets users scroll the list with the keyboard.
    <section ref={grid} className="advanced-lookup-compare-grid" aria-label={label} tabIndex={0}>
      <table aria-rowcount={entries.length + 1}>
        <thead>
          <tr>
            <th scope="col">{texts.DATE_MATCH}</th>
            <th scope="col">{texts.DATE_MATCHED_TO}</th>
          </tr>
        </thead>
        <tbody>
          {rows.map(({ index, gapPx }) => (
            <Fragment key={index}>
              {gapPx > 0 && <tr style={{ blockSize: gapPx }} />}
              <tr aria-rowindex={index + 2}>
                <td>{entries[index]?.key}</td>
                <td>{entries[index]?.value}</td>
              </tr>
            </Fragment>
          ))}
          {gapBelowPx > 0 && <tr style={{ blockSize: gapBelowPx }} />}
        </tbody>
      </table>
      {entries.length === 0 && <p role="status">{texts.MEMBER_SEARCH_NO_RESULTS}</p>}
    </section>
  );
}
