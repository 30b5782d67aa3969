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
    if (!current || !hasFreeKeyboard(current)) return;
    current.focus({ preventScroll: true });
    // Another drawing of the grid has the field anew, with what was typed.
    const isNew = current.value === entry.start.text;
    if (isNew && entry.start.selection === "all") current.select();
    else current.setSelectionRange(current.value.length, current.value.length);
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
      onPaste={keepLinesApart}
      onDrop={keepLinesApart}
      onChange={({ currentTarget }) => entering.type(currentTarget.value)}
    />
  );
});
