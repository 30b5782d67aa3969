import { type KeyboardEvent, useLayoutEffect, useRef } from "react";
import { type EditStart, isClear, readEdit } from "./numericEdit.ts";
import "./numeric-cell-editor.css";

type Props = {
  /** Names the figure for screen readers. */
  label: string;
  start: EditStart;
  /** What the cell shows. */
  shown: unknown;
  decimalSign: string;
  /** Where the cell lies, in pixels of the grid. */
  place: { readonly left: number; readonly top: number; readonly width: number };
  /** Without a value, nothing was changed. */
  onEnd: (value?: number) => void;
};

/** Lies over a cell while its figure is changed. Enter and Tab hand it out, Escape gives up. */
export function NumericCellEditor({ label, start, shown, decimalSign, place, onEnd }: Props) {
  const field = useRef<HTMLInputElement>(null);
  useLayoutEffect(() => {
    const { current } = field;
    current?.focus();
    if (start.selection === "all") current?.select();
    else current?.setSelectionRange(start.text.length, start.text.length);
  }, [start]);
  const read = () => field.current?.value ?? "";
  const finish = () => onEnd(readEdit(read(), shown, decimalSign));
  const onKeyDown = (event: KeyboardEvent) => {
    event.stopPropagation();
    const { key } = event;
    const isLetter = /^\p{L}$/u.test(key) && !event.ctrlKey && !event.metaKey;
    if (key === "Escape") onEnd();
    else if (key === "Enter" || key === "Tab") {
      if (isClear(read(), shown, decimalSign)) finish();
      else field.current?.setAttribute("aria-invalid", "true");
    } else if (!isLetter) return;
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
      onInput={({ currentTarget }) => currentTarget.removeAttribute("aria-invalid")}
      onKeyDown={onKeyDown}
      onBlur={finish}
    />
  );
}
