import type { ReactNode } from "react";
import { classNames } from "../classNames.ts";
import { Icon } from "../Icon.tsx";
import "./actions.css";

/** The most important buttons of a card, above its other content. */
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
