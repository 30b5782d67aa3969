import type { ReactNode } from "react";
import "./filter-row.css";

type Props = {
  name: ReactNode;
  /** What it lets through, as `Pills`. */
  children?: ReactNode;
  /** Opens its members; without it the row is only text. */
  onPress?: (() => void) | undefined;
  /** A button before it. */
  start?: ReactNode;
  /** Buttons beside it, such as the one that clears it. */
  end?: ReactNode;
  itemId?: string;
};

/** One filter in a list of them. */
export function FilterRow({ name, children, onPress, start, end, itemId }: Props) {
  const Target = onPress ? "button" : "div";
  return (
    <div className="filter-row" data-item-id={itemId}>
      {start}
      <Target type={onPress && "button"} className="filter-row-target" onClick={onPress}>
        <span className="filter-row-name">{name}</span>
        {children}
      </Target>
      {end}
    </div>
  );
}
