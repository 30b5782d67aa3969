import type { ComponentProps, MouseEvent, RefObject } from "react";
import { classNames } from "../../../shared/ui/classNames.ts";
import "./radio.css";

type Props = Omit<ComponentProps<"input">, "onChange" | "type"> & {
  label: string;
  /**
   * A field that belongs to this option. A click on the option focuses the field, but arrow keys only move to
   * the next option.
   */
  field?: RefObject<HTMLElement | null>;
  onChange: () => void;
};

export function Radio({ label, className, field, onChange, ...others }: Props) {
  // Focuses the field after the browser has handled the click. Before that, the field is disabled, and some
  // browsers then move the focus back to the radio button.
  const focusField = ({ detail }: MouseEvent) =>
    detail > 0 && setTimeout(() => field?.current?.focus());
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: with the keyboard, Tab leads to the field.
    <label className={classNames("embedded-radio", className)} onClick={focusField}>
      <input type="radio" {...others} onChange={onChange} />
      {label}
    </label>
  );
}
