import type { ReactNode } from "react";
import "./filter-row.css";

type Props = {
  name: string;
  /** What it lets through, as `Pills`. */
  children: ReactNode;
  onPress: () => void;
  /** Buttons beside it, such as the one that clears it. */
  end?: ReactNode;
  itemId?: string;
};

/** One filter in a list of them. */
export function FilterRow({ name, children, onPress, end, itemId }: Props) {
  return (
    <div className="filter-row" data-item-id={itemId}>
      <button type="button" className="filter-row-target" onClick={onPress}>
        <span className="filter-row-name">{name}</span>
        {children}
      </button>
      {end}
    </div>
  );
}
