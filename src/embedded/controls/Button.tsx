import type { MouseEvent, ReactNode } from "react";
import { classNames } from "../../shared/ui/classNames.ts";
import { ignoreSecondClick } from "../../shared/ui/input/taps.ts";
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
  /** Blue buttons confirm, grey ones close, and green ones add something. All others are tools. */
  ui: ButtonKind;
  className?: string | undefined;
  text?: string | undefined;
  children?: ReactNode;
  icon?: ReactNode;
  /** The name of a button that only shows an icon. */
  label?: string | undefined;
  handler?: ((click: MouseEvent) => void) | undefined;
  disabled?: boolean | undefined;
  hidden?: boolean | undefined;
  isPressed?: boolean | undefined;
  /** Each click counts. In all other buttons, a double click counts as one click. */
  isRepeatable?: boolean;
};

export function Button(props: Props) {
  const { ui, className, text, children, icon, label, handler } = props;
  const { disabled, hidden, isPressed, isRepeatable = false } = props;
  if (hidden) return null;
  return (
    <button
      type="button"
      className={classNames("embedded-btn", `embedded-btn-${ui}`, className)}
      disabled={disabled}
      title={label}
      aria-label={label}
      aria-pressed={isPressed}
      onClick={isRepeatable ? handler : ignoreSecondClick(handler)}
    >
      {icon && <span className="embedded-btn-icon">{icon}</span>}
      {text ?? children}
    </button>
  );
}
