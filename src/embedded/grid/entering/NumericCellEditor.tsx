import { observer } from "mobx-react-lite";
import { useEffect, useLayoutEffect, useRef } from "react";
import { classNames } from "../../../shared/ui/classNames.ts";
import { replaceLineBreaksWithTabs } from "../../controls/fields/replaceLineBreaksWithTabs.ts";
import type { FieldPosition } from "./FieldPosition.ts";
import type { FigureEntry } from "./FigureEntry.ts";
import type { FigureCell } from "./figureEntryRules.ts";
import { canGridTakeFocus } from "./KeyboardCapture.ts";
import "./numeric-cell-editor.css";

type Props = {
  figureEntry: FigureEntry;
  cell: FigureCell;
  fieldPosition: FieldPosition;
};

export const NumericCellEditor = observer(function NumericCellEditor(props: Props) {
  const { figureEntry, cell, fieldPosition } = props;
  const { text = "", selection, isInvalid } = figureEntry.draft ?? {};
  const field = useRef<HTMLInputElement>(null);
  useLayoutEffect(() => {
    const { current } = field;
    if (!current) return;
    // Don't take the focus from a message. `KeyboardCapture` moves it to the field when the user types the
    // next digit.
    if (canGridTakeFocus(current)) current.focus({ preventScroll: true });
    current.setSelectionRange(current.value.length, current.value.length);
  }, []);
  useLayoutEffect(() => {
    if (selection === "all") field.current?.select();
  }, [selection]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: these change when the user types.
  useLayoutEffect(() => fieldPosition.scrollBackToCell(), [fieldPosition, cell, text]);
  useEffect(() => {
    // The size of the field also changes when a hidden grid becomes visible again.
    const observer = new ResizeObserver(fieldPosition.keepInView);
    if (field.current) observer.observe(field.current);
    return () => observer.disconnect();
  }, [fieldPosition]);
  return (
    <input
      ref={field}
      className={classNames(
        "grid-cell-edit-numeric-input",
        fieldPosition.isScrolledAway && "is-away",
      )}
      aria-label={cell.gridCell.def.headerName}
      aria-invalid={isInvalid || undefined}
      inputMode="decimal"
      autoComplete="off"
      style={fieldPosition.box}
      value={text}
      onFocus={({ currentTarget }) => moveCaretToEnd(currentTarget)}
      onPaste={replaceLineBreaksWithTabs}
      onDrop={replaceLineBreaksWithTabs}
      onInput={({ currentTarget }) => figureEntry.changeText(currentTarget.value)}
    />
  );
});

/**
 * Call when the field gets the focus. After a message has closed, browsers put the caret at the start of the
 * text, but the user continues at its end.
 */
function moveCaretToEnd(field: HTMLInputElement): void {
  const { length } = field.value;
  if (field.selectionEnd === 0) field.setSelectionRange(length, length);
}
