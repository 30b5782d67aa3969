import { type KeyboardEvent, useLayoutEffect, useRef } from "react";
import { classNames } from "../../shared/ui/classNames.ts";
import { replaceLineBreaksWithTabs } from "../controls/fields/replaceLineBreaksWithTabs.ts";
import { replaceNumpadDecimal } from "../controls/fields/replaceNumpadDecimal.ts";
import { selectAllOnFirstClick } from "../controls/fields/selectAllOnFirstClick.ts";
import { TextBox } from "../controls/fields/TextBox.tsx";
import { findNumberError, formatTypedAmount, getThousandsSeparator } from "./criteria/amounts.ts";

type Props = {
  value: string;
  label: string;
  /** The id of the element that explains why the value is invalid. */
  errorMessageId?: string;
  onChange: (text: string) => void;
};

/** A field for a number. It separates the thousands while the user types: "1,234". */
export function AmountBox({ value, label, errorMessageId, onChange }: Props) {
  const box = useRef<HTMLInputElement>(null);
  /**
   * The number of characters after the cursor, without thousands separators. With this number, the cursor is
   * restored after the separators have moved.
   */
  const characterCountAfterCursor = useRef<number>(undefined);
  /** The text that the current key press inserts. `onBeforeInput` stores it for `change`. */
  const insertedText = useRef("");
  useLayoutEffect(() => {
    const { current: input } = box;
    if (!input || characterCountAfterCursor.current === undefined) return;
    let position = value.length;
    for (
      let remaining = characterCountAfterCursor.current;
      remaining > 0 && position > 0;
      position--
    ) {
      if (value[position - 1] !== getThousandsSeparator()) remaining--;
    }
    input.setSelectionRange(position, position);
    characterCountAfterCursor.current = undefined;
  });
  const change = (text: string) => {
    const typed = formatTypedAmount(text, value, insertedText.current);
    insertedText.current = "";
    if (typed === undefined) return;
    const cursor = box.current?.selectionStart ?? text.length;
    characterCountAfterCursor.current = text
      .slice(cursor)
      .replaceAll(getThousandsSeparator(), "").length;
    onChange(typed);
  };
  const error = findNumberError(value);
  return (
    <TextBox
      ref={box}
      className={classNames("cb-value", error && "cb-value-invalid")}
      inputMode="decimal"
      aria-label={label}
      aria-describedby={error ? errorMessageId : undefined}
      value={value}
      isInvalid={error !== undefined}
      onMouseDown={selectAllOnFirstClick}
      onKeyDown={(event) => {
        replaceNumpadDecimal(event);
        if (error !== "NUMBER_UNCLEAR") skipThousandsSeparator(event);
      }}
      // Reject invalid input here. If it were removed later, the cursor would move.
      onBeforeInput={(event) => {
        const { selectionStart, selectionEnd } = event.currentTarget;
        const { data } = event.nativeEvent;
        const rest = value.slice(selectionEnd ?? value.length);
        const text = value.slice(0, selectionStart ?? value.length) + (data ?? "") + rest;
        insertedText.current = data ?? "";
        if (formatTypedAmount(text, value, insertedText.current) === undefined)
          event.preventDefault();
      }}
      onPaste={replaceLineBreaksWithTabs}
      onDrop={replaceLineBreaksWithTabs}
      onChange={change}
    />
  );
}

/**
 * Moves the cursor past a separator, so that Backspace or Delete removes the next digit. Otherwise, the key
 * would do nothing, because the separator would be inserted again.
 */
function skipThousandsSeparator({
  key,
  currentTarget: input,
}: KeyboardEvent<HTMLInputElement>): void {
  const { selectionStart: position, selectionEnd, value } = input;
  if (position === null || position !== selectionEnd) return;
  if (key === "Backspace" && value[position - 1] === getThousandsSeparator())
    input.setSelectionRange(position - 1, position - 1);
  if (key === "Delete" && value[position] === getThousandsSeparator())
    input.setSelectionRange(position + 1, position + 1);
}
