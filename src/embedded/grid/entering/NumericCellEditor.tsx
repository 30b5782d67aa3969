import { observer } from "mobx-react-lite";
import { useEffect, useLayoutEffect, useRef } from "react";
import { classNames } from "../../../shared/ui/classNames.ts";
import { keepLinesApart } from "../../controls/fields/keepLinesApart.ts";
import type { Entering, Entry } from "./Entering.ts";
import type { FieldPlace } from "./FieldPlace.ts";
import { hasFreeKeyboard } from "./HeldKeyboard.ts";
import "./numeric-cell-editor.css";

type Props = {
  entering: Entering;
  entry: Entry;
  place: FieldPlace;
};

/** Lies over a cell while its figure is changed. Enter and Tab hand it out, Escape gives up. */
export const NumericCellEditor = observer(function NumericCellEditor(props: Props) {
  const { entering, entry, place } = props;
  const field = useRef<HTMLInputElement>(null);
  useLayoutEffect(() => {
    const { current } = field;
    if (!current) return;
    // A message may have the keyboard until the next key, which is for the field.
    if (hasFreeKeyboard(current)) current.focus({ preventScroll: true });
    const { length } = current.value;
    // Another drawing of the grid has the field anew, with what was typed.
    const isNew = current.value === entry.start.text;
    const isWhole = isNew && entry.start.selection === "all";
    current.setSelectionRange(isWhole ? 0 : length, length);
  }, [entry]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: they tell that somebody is typing.
  useLayoutEffect(() => place.comeBack(), [place, entry, entering.text]);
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
      aria-label={entry.at.def.headerName}
      aria-invalid={entering.isUnclear || undefined}
      inputMode="decimal"
      autoComplete="off"
      style={place.box}
      value={entering.text}
      onFocus={({ currentTarget }) => goOnAtEnd(currentTarget)}
      onPaste={keepLinesApart}
      onDrop={keepLinesApart}
      onChange={({ currentTarget }) => entering.type(currentTarget.value)}
    />
  );
});

/** After a message, browsers give the keyboard back at the start of what was written meanwhile. */
function goOnAtEnd(field: HTMLInputElement): void {
  const { length } = field.value;
  if (field.selectionEnd === 0) field.setSelectionRange(length, length);
}
