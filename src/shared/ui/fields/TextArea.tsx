import type { ClipboardEvent, ComponentProps } from "react";
import "./text-field.css";

type Props = Omit<ComponentProps<"textarea">, "onChange"> & {
  label: string;
  onChange?: (text: string) => void;
};

/** What slides and notes have between lines of one paragraph. Others would see boxes there, or nothing. */
const SOFT_BREAKS = /[\v\f\u2028\u2029]/g;

/** A text of several lines. */
export function TextArea({ label, onChange, ...others }: Props) {
  return (
    <label className="text-field">
      <span className="text-field-label">{label}</span>
      <textarea
        spellCheck
        {...others}
        className="text-field-input text-field-area"
        onPaste={breakLines}
        onInput={(event) => onChange?.(event.currentTarget.value)}
      />
    </label>
  );
}

function breakLines(event: ClipboardEvent): void {
  const text = event.clipboardData.getData("text/plain");
  const lines = text.replace(SOFT_BREAKS, "\n");
  if (lines === text) return;
  event.preventDefault();
  // Unlike a new value, this can be undone.
  document.execCommand("insertText", false, lines);
}
