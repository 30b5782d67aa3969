import type { ReactNode } from "react";
import { classNames } from "../classNames.ts";
import { Icon } from "../Icon.tsx";
import "./actions.css";

/** The buttons at the top of a card, for what the user can do without reading the rest. */
export function Actions({ className, children }: { className?: string; children: ReactNode }) {
  return <div className={classNames("actions", className)}>{children}</div>;
}

type ActionProps = {
  icon: string;
  text: string;
  onPress: () => void;
  disabled?: boolean;
  className?: string;
  itemId?: string;
};

export function Action({ icon, text, onPress, disabled, className, itemId }: ActionProps) {
  return (
    <button
      type="button"
      className={classNames("action", className)}
      data-item-id={itemId}
      disabled={disabled}
      onClick={onPress}
    >
      <Icon src={icon} />
      {text}
    </button>
  );
}
