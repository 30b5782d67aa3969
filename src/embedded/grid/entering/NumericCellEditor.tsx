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

export const NumericCellEditor = observer(function NumericCellEditor(props: Props) {
  const { entering, cell, place } = props;
  const { text = "", selection, isUnclear } = entering.draft ?? {};
  const field = useRef<HTMLInputElement>(null);
  useLayoutEffect(() => {
    const { current } = field;
    if (!current) return;
    // If a message has the focus, it stays there until the next key, which is for the field again.
    if (isKeyboardFree(current)) current.focus({ preventScroll: true });
    current.setSelectionRange(current.value.length, current.value.length);
  }, []);
  useLayoutEffect(() => {
    if (selection === "all") field.current?.select();
  }, [selection]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: these change when the user types.
  useLayoutEffect(() => place.comeBack(), [place, cell, text]);
  useEffect(() => {
    // When a hidden grid becomes visible again, the size of the field changes.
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

/**
 * When a message closes, browsers put the caret at the start of the text. Moves it to the end, where the user
 * goes on typing.
 */
function goOnAtEnd(field: HTMLInputElement): void {
  const { length } = field.value;
  if (field.selectionEnd === 0) field.setSelectionRange(length, length);
}
