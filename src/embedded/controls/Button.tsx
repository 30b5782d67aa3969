import type { ReactNode } from "react";
import { classNames } from "../../shared/ui/classNames.ts";
import "./button.css";

type ButtonKind =
  | "blue"
  | "green"
  | "gray"
  | "grey"
  | "white"
  | "white-border-gray"
  | "white-border-grey"
  | "transparent"
  | "segmented-button-gray"
  | "segmented-button-grey";

type Props = {
  /** Blue confirms, grey leaves, green adds; all others are tools. */
  ui: ButtonKind;
  className?: string | undefined;
  text?: string | undefined;
  children?: ReactNode;
  icon?: ReactNode;
  /** Names a button that shows an icon alone. */
  label?: string | undefined;
  handler?: (() => void) | undefined;
  disabled?: boolean | undefined;
  hidden?: boolean | undefined;
  isPressed?: boolean | undefined;
};

/** What is pressed several times in a row. */
const REPEATED = /green|segmented/;

export function Button(props: Props) {
  const { ui, className, text, children, icon, label, handler, disabled, hidden, isPressed } =
    props;
  if (hidden) return null;
  return (
    <button
      type="button"
      className={classNames("embedded-btn", `embedded-btn-${ui}`, className)}
      disabled={disabled}
      title={label}
      aria-label={label}
      aria-pressed={isPressed}
      onClick={({ detail }) => {
        // Who double-clicks means one click, after which a window may need a moment to close.
        if (detail < 2 || REPEATED.test(ui)) handler?.();
      }}
    >
      {icon && <span className="embedded-btn-icon">{icon}</span>}
      {text ?? children}
    </button>
  );
}
