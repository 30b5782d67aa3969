import type { ComponentProps, MouseEvent, RefObject } from "react";
import { classNames } from "../../../shared/ui/classNames.ts";
import "./radio.css";

type Props = Omit<ComponentProps<"input">, "onChange" | "type"> & {
  label: string;
  /** What it asks for. A click on it leads there; keys go on among the choices. */
  field?: RefObject<HTMLElement | null>;
  onChange: () => void;
};

/** One of a few choices that exclude each other; those of one `name` belong together. */
export function Radio({ label, className, field, onChange, ...others }: Props) {
  // Until the browser has chosen it, the field can't be used, and some lead the focus to the choice last.
  const leadOn = ({ detail }: MouseEvent) =>
    detail > 0 && setTimeout(() => field?.current?.focus());
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: Tab leads there.
    <label className={classNames("embedded-radio", className)} onClick={leadOn}>
      <input type="radio" {...others} onChange={onChange} />
      {label}
    </label>
  );
}
