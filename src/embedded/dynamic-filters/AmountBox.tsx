import { type KeyboardEvent, useLayoutEffect, useRef } from "react";
import { classNames } from "../../shared/ui/classNames.ts";
import { keepLinesApart } from "../controls/fields/keepLinesApart.ts";
import { selectOnArrival } from "../controls/fields/selectOnArrival.ts";
import { TextBox } from "../controls/fields/TextBox.tsx";
import { writeDecimalSign } from "../controls/fields/writeDecimalSign.ts";
import { findMistake, groupSign, readTyped } from "./criteria/amounts.ts";

type Props = {
  value: string;
  label: string;
  /** The id of the element that explains why the value is invalid. */
  explainedBy?: string;
  onChange: (text: string) => void;
};

/** A field for a number. It separates the thousands while the user types. */
export function AmountBox({ value, label, explainedBy, onChange }: Props) {
  const box = useRef<HTMLInputElement>(null);
  /** The number of characters after the cursor, without the separators between thousands. */
  const behind = useRef<number>(undefined);
  /** The text that the next change inserts. */
  const added = useRef("");
  useLayoutEffect(() => {
    const { current: input } = box;
    if (!input || behind.current === undefined) return;
    let place = value.length;
    for (let left = behind.current; left > 0 && place > 0; place--) {
      if (value[place - 1] !== groupSign()) left--;
    }
    input.setSelectionRange(place, place);
    behind.current = undefined;
  });
  const change = (text: string) => {
    const typed = readTyped(text, value, added.current);
    added.current = "";
    if (typed === undefined) return;
    const cursor = box.current?.selectionStart ?? text.length;
    behind.current = text.slice(cursor).replaceAll(groupSign(), "").length;
    onChange(typed);
  };
  const mistake = findMistake(value);
  return (
    <TextBox
      ref={box}
      className={classNames("cb-value", mistake && "cb-value-invalid")}
      inputMode="decimal"
      aria-label={label}
      aria-describedby={mistake ? explainedBy : undefined}
      value={value}
      isInvalid={mistake !== undefined}
      onMouseDown={selectOnArrival}
      onKeyDown={(event) => {
        writeDecimalSign(event);
        if (mistake !== "NUMBER_UNCLEAR") skipGroupSign(event);
      }}
      // Reject invalid input here. If it were removed later, the cursor would move.
      onBeforeInput={(event) => {
        const { selectionStart, selectionEnd } = event.currentTarget;
        const { data } = event.nativeEvent;
        const rest = value.slice(selectionEnd ?? value.length);
        const text = value.slice(0, selectionStart ?? value.length) + (data ?? "") + rest;
        added.current = data ?? "";
        if (readTyped(text, value, added.current) === undefined) event.preventDefault();
      }}
      onPaste={keepLinesApart}
      onDrop={keepLinesApart}
      onChange={change}
    />
  );
}

/**
 * Moves the cursor over a separator before Backspace or Delete. The separator would be inserted again at
 * once, so the key deletes the digit behind it.
 */
function skipGroupSign({ key, currentTarget: input }: KeyboardEvent<HTMLInputElement>): void {
  const { selectionStart: place, selectionEnd, value } = input;
  if (place === null || place !== selectionEnd) return;
  if (key === "Backspace" && value[place - 1] === groupSign())
    input.setSelectionRange(place - 1, place - 1);
  if (key === "Delete" && value[place] === groupSign())
    input.setSelectionRange(place + 1, place + 1);
}
