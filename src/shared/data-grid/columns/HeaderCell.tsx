import type { CSSProperties } from "react";
import { classNames } from "../../ui/classNames.ts";
import type { SortInfo } from "../gridData.ts";
import "./header-cell.css";

const SORT_NAMES = { ASC: "ascending", DESC: "descending" } as const;
const SORT_CLASSES = { ASC: "sorted-asc", DESC: "sorted-desc" } as const;

interface Props {
  readonly id: string;
  readonly of: "column" | "row";
  readonly text: string;
  readonly className: string;
  readonly style: CSSProperties;
  /** The order of the whole grid, if it is this header's. */
  readonly sort?: SortInfo["direction"] | undefined;
  readonly rowSpan?: number;
}

/** The header of a column, a group of columns or a row. The grid hears of its taps. */
export function HeaderCell({ id, of, text, className, style, sort, rowSpan }: Props) {
  return (
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: both roles can be sorted by.
    <div
      role={`${of}header`}
      tabIndex={-1}
      data-header-id={id}
      aria-sort={sort && SORT_NAMES[sort]}
      aria-rowspan={rowSpan}
      className={classNames("grid-header-cell", className, sort && SORT_CLASSES[sort])}
      style={style}
    >
      <span className="grid-header-text">{text}</span>
    </div>
  );
}
