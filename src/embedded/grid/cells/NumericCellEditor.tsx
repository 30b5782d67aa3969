import { type KeyboardEvent, useLayoutEffect, useRef } from "react";
import { type EditStart, isClear, keepSigns, readEdit } from "./numericEdit.ts";
import "./numeric-cell-editor.css";

type Props = {
  /** Names the figure for screen readers. */
  label: string;
  start: EditStart;
  /** What the cell shows. */
  shown: unknown;
  separator: string;
  /** Where the cell lies, in pixels of the grid. */
  place: { readonly left: number; readonly top: number; readonly width: number };
  /** Without a value, nothing was changed. */
  onEnd: (value?: number) => void;
};

/** Lies over a cell while its figure is changed. Enter and Tab hand it out, Escape gives up. */
export function NumericCellEditor({ label, start, shown, separator, place, onEnd }: Props) {
  const field = useRef<HTMLInputElement>(null);
  useLayoutEffect(() => {
    const { current } = field;
    current?.focus();
    if (start.selection === "all") current?.select();
    else current?.setSelectionRange(start.text.length, start.text.length);
  }, [start]);
  const read = () => field.current?.value ?? "";
  const finish = () => onEnd(readEdit(read(), shown, separator));
  const onKeyDown = (event: KeyboardEvent) => {
    event.stopPropagation();
    if (event.key === "Escape") onEnd();
    else if (event.key !== "Enter" && event.key !== "Tab") return;
    else if (isClear(read(), separator)) finish();
    else field.current?.setAttribute("aria-invalid", "true");
    event.preventDefault();
  };
  return (
    <input
      ref={field}
      className="grid-cell-edit-numeric-input"
      aria-label={label}
      inputMode="decimal"
      style={place}
      defaultValue={start.text}
      onInput={({ currentTarget }) => {
        const { value } = currentTarget;
        const kept = keepSigns(value);
        currentTarget.removeAttribute("aria-invalid");
        if (kept !== value) currentTarget.value = kept;
      }}
      onKeyDown={onKeyDown}
      onBlur={finish}
    />
  );
}
