import { type UIEvent, useState } from "react";
import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";
import type { LookupEntry } from "./lookups.ts";

/** As high as the style sheet makes them. */
const ROW_PX = 24;
/** More than any window has room for, so that a turn of the wheel meets no gap. */
const DRAWN_ROWS = 150;
/** New ones are drawn that seldom. */
const STEP_ROWS = 25;

/** The dates of many years. Only the rows around the visible ones exist in the page. */
export function LookupGrid({ entries }: { entries: readonly LookupEntry[] }) {
  const texts = useEmbeddedTexts();
  const [reached, setReached] = useState(0);
  const last = Math.max(0, entries.length - DRAWN_ROWS);
  const first = Math.min(reached, last);
  const follow = ({ currentTarget }: UIEvent) => {
    const steps = Math.floor(currentTarget.scrollTop / ROW_PX / STEP_ROWS) - 1;
    setReached(Math.max(0, steps * STEP_ROWS));
  };
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it.
    <div className="advanced-lookup-compare-grid" tabIndex={0} onScroll={follow}>
      <table aria-rowcount={entries.length + 1}>
        <thead>
          <tr>
            <th scope="col">{texts.DATE_MATCH}</th>
            <th scope="col">{texts.DATE_MATCHED_TO}</th>
          </tr>
        </thead>
        <tbody>
          <Gap rows={first} />
          {entries.slice(first, first + DRAWN_ROWS).map(({ key, value }, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a date may be matched twice.
            <tr key={first + index} aria-rowindex={first + index + 2}>
              <td>{key}</td>
              <td>{value}</td>
            </tr>
          ))}
          <Gap rows={last - first} />
        </tbody>
      </table>
      {entries.length === 0 && <p role="status">{texts.NO_DATA_AVAILABLE}</p>}
    </div>
  );
}

function Gap({ rows }: { rows: number }) {
  if (rows === 0) return null;
  return <tr style={{ blockSize: rows * ROW_PX }} />;
}
