import type { ComponentProps } from "react";
import "./text-field.css";

type Props = Omit<ComponentProps<"textarea">, "onChange"> & {
  label: string;
  onChange?: (text: string) => void;
};

/** A text of several lines. */
export function TextArea({ label, onChange, ...others }: Props) {
  return (
    <label className="text-field">
      <span className="text-field-label">{label}</span>
      <textarea
        spellCheck
        {...others}
        className="text-field-input text-field-area"
        onChange={(event) => onChange?.(event.target.value)}
      />
    </label>
  );
}
