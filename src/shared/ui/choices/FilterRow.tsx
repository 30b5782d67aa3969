import type { ReactNode } from "react";
import "./filter-row.css";

type Props = {
  name: ReactNode;
  /** The members that pass the filter, as `Pills`. */
  children?: ReactNode;
  /** Opens the members of the filter. Without this, the row is only text. */
  onPress?: (() => void) | undefined;
  start?: ReactNode;
  /** Buttons after the filter, for example to clear it. */
  end?: ReactNode;
  itemId?: string;
};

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
