import type { ClipboardEvent, ComponentProps } from "react";
import "./text-field.css";

type Props = Omit<ComponentProps<"textarea">, "onChange"> & {
  label: string;
  onChange?: (text: string) => void;
};

/**
 * Line breaks that programs for slides and notes use within a paragraph. Elsewhere, they would appear as
 * boxes or not at all.
 */
const SOFT_BREAKS = /[\v\f\u2028\u2029]/g;

export function TextArea({ label, onChange, ...others }: Props) {
  return (
    <label className="text-field">
      <span className="text-field-label">{label}</span>
      <textarea
        spellCheck
        {...others}
        className="text-field-input text-field-area"
        onPaste={pasteWithLineBreaks}
        onInput={(event) => onChange?.(event.currentTarget.value)}
      />
    </label>
  );
}

function pasteWithLineBreaks(event: ClipboardEvent): void {
  const text = event.clipboardData.getData("text/plain");
  const lines = text.replace(SOFT_BREAKS, "\n");
  if (lines === text) return;
  event.preventDefault();
  // The user can undo `insertText`, unlike an assignment to `value`.
  document.execCommand("insertText", false, lines);
}
