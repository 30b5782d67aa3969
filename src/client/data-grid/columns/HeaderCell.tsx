import type { CSSProperties } from "react";
import { classNames } from "../../../shared/ui/classNames.ts";
import { PartedName } from "../../../shared/ui/PartedName.tsx";
import type { SortInfo } from "../gridData.ts";
import "./header-cell.css";

const SORT_NAMES = { ASC: "ascending", DESC: "descending" } as const;
const SORT_CLASSES = { ASC: "sorted-asc", DESC: "sorted-desc" } as const;

interface Props {
  readonly id: string;
  /** The caption of a group is a cell: what screen readers hear of it are the headers below it. */
  readonly of: "column" | "row" | "group";
  readonly text: string;
  /** Of a column, its place in the whole grid, counted from 1. */
  readonly column?: number;
  /** Names it together with the groups that it stands in. */
  readonly label?: string | undefined;
  readonly className: string;
  readonly style: CSSProperties;
  /** The order of the whole grid, if it is this header's. */
  readonly sort?: SortInfo["direction"] | undefined;
}

/** The header of a column, a group of columns or a row. The grid hears of its taps. */
export function HeaderCell({ id, of, text, column, label, className, style, sort }: Props) {
  return (
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: both roles can be sorted by.
    <div
      role={of === "group" ? "gridcell" : `${of}header`}
      tabIndex={-1}
      data-header-id={id}
      aria-sort={sort && SORT_NAMES[sort]}
      aria-colindex={column}
      aria-label={label ?? text}
      className={classNames("grid-header-cell", className, sort && SORT_CLASSES[sort])}
      style={style}
    >
      {of === "group" ? (
        <span className="grid-header-text">{text}</span>
      ) : (
        <PartedName name={text} />
      )}
    </div>
  );
}
