import { observer } from "mobx-react-lite";
import { useEffect, useLayoutEffect, useRef } from "react";
import { classNames } from "../../../shared/ui/classNames.ts";
import { keepLinesApart } from "../../controls/fields/keepLinesApart.ts";
import type { Entering } from "./Entering.ts";
import type { FieldPlace } from "./FieldPlace.ts";
import type { FigureCell } from "./figures.ts";
import { isKeyboardFree } from "./HeldKeyboard.ts";
import "./numeric-cell-editor.css";

type Props = {
  entering: Entering;
  cell: FigureCell;
  place: FieldPlace;
};

/** Lies over a cell while its figure is written, and shows it. */
export const NumericCellEditor = observer(function NumericCellEditor(props: Props) {
  const { entering, cell, place } = props;
  const { text = "", selection, isUnclear } = entering.draft ?? {};
  const field = useRef<HTMLInputElement>(null);
  useLayoutEffect(() => {
    const { current } = field;
    if (!current) return;
    // A message may have the keyboard until the next key, which is for the field.
    if (isKeyboardFree(current)) current.focus({ preventScroll: true });
    current.setSelectionRange(current.value.length, current.value.length);
  }, []);
  useLayoutEffect(() => {
    if (selection === "all") field.current?.select();
  }, [selection]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: they tell that somebody is typing.
  useLayoutEffect(() => place.comeBack(), [place, cell, text]);
  useEffect(() => {
    // It can be seen again.
    const observer = new ResizeObserver(place.keepInView);
    if (field.current) observer.observe(field.current);
    return () => observer.disconnect();
  }, [place]);
  return (
    <input
      ref={field}
      className={classNames("grid-cell-edit-numeric-input", place.isAway && "is-away")}
      aria-label={cell.place.def.headerName}
      aria-invalid={isUnclear || undefined}
      inputMode="decimal"
      autoComplete="off"
      style={place.box}
      value={text}
      onFocus={({ currentTarget }) => goOnAtEnd(currentTarget)}
      onPaste={keepLinesApart}
      onDrop={keepLinesApart}
      onInput={({ currentTarget }) => entering.write(currentTarget.value)}
    />
  );
});

/** After a message, browsers give the keyboard back at the start of what was written meanwhile. */
function goOnAtEnd(field: HTMLInputElement): void {
  const { length } = field.value;
  if (field.selectionEnd === 0) field.setSelectionRange(length, length);
}
