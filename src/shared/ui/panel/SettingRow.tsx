import type { ReactNode } from "react";
import { classNames } from "../classNames.ts";
import { DisclosureArrow } from "./DisclosureArrow.tsx";
import "./setting-row.css";

type Props = {
  label: string;
  value: ReactNode;
  /** Opens an editor for the value. Without this, the row is only text. */
  onPress?: (() => void) | undefined;
  className?: string;
  itemId?: string;
};

/** A row of a card with the name and value of a setting. */
export function SettingRow({ label, value, onPress, className, itemId }: Props) {
  const texts = (
    <>
      <span className="fact-label">{label}</span>
      <span className="fact-value">{value}</span>
    </>
  );
  const names = classNames("fact", className);
  if (!onPress) {
    return (
      <div className={names} data-item-id={itemId}>
        {texts}
      </div>
    );
  }
  return (
    <button type="button" className={names} data-item-id={itemId} onClick={onPress}>
      {texts}
      <span className="fact-arrow">
        <DisclosureArrow />
      </span>
    </button>
  );
}

export function SettingRows({ children }: { children: ReactNode }) {
  return <div className="facts">{children}</div>;
}
