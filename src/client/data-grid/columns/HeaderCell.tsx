import type { CSSProperties } from "react";
import { classNames } from "../../../shared/ui/classNames.ts";
import { TruncatedName } from "../../../shared/ui/TruncatedName.tsx";
import type { SortInfo } from "../gridData.ts";
import "./header-cell.css";

const SORT_NAMES = { ASC: "ascending", DESC: "descending" } as const;
const SORT_CLASSES = { ASC: "sorted-asc", DESC: "sorted-desc" } as const;

interface Props {
  readonly id: string;
  /**
   * What the header describes. Groups are plain cells for screen readers, because the labels of the headers
   * below contain the group's name.
   */
  readonly kind: "column" | "row" | "group";
  readonly text: string;
  /** For a column, its position in the whole grid, from 1. */
  readonly column?: number;
  /** The text for screen readers, such as "Sales, May" for a column in a group. By default, `text`. */
  readonly label?: string | undefined;
  readonly className: string;
  readonly style: CSSProperties;
  /** Only set if the grid is sorted by this header. */
  readonly sort?: SortInfo["direction"] | undefined;
}

/** The header of a column, a group of columns or a row. `GridGestures` handles taps on it. */
export function HeaderCell({ id, kind, text, column, label, className, style, sort }: Props) {
  return (
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: a grid can be sorted by columns and by rows.
    <div
      role={kind === "group" ? "gridcell" : `${kind}header`}
      tabIndex={-1}
      data-header-id={id}
      aria-sort={sort && SORT_NAMES[sort]}
      aria-colindex={column}
      aria-label={label ?? text}
      className={classNames("grid-header-cell", className, sort && SORT_CLASSES[sort])}
      style={style}
    >
      {kind === "group" ? (
        <span className="grid-header-text">{text}</span>
      ) : (
        <TruncatedName name={text} />
      )}
    </div>
  );
}
