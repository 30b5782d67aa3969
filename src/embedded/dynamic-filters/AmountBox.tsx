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
  /** The id of the text that says what is wrong with it. */
  explainedBy?: string;
  onChange: (text: string) => void;
};

/** A number that is shown with its thousands apart while it is typed. */
export function AmountBox({ value, label, explainedBy, onChange }: Props) {
  const box = useRef<HTMLInputElement>(null);
  /** How many characters stand behind the cursor, those between thousands aside. */
  const behind = useRef<number>(undefined);
  /** What the next change brings along. */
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
      // What is taken back later moves the cursor.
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

/** What we put between thousands comes back at once, so a key that deletes takes the digit beyond it. */
function skipGroupSign({ key, currentTarget: input }: KeyboardEvent<HTMLInputElement>): void {
  const { selectionStart: place, selectionEnd, value } = input;
  if (place === null || place !== selectionEnd) return;
  if (key === "Backspace" && value[place - 1] === groupSign())
    input.setSelectionRange(place - 1, place - 1);
  if (key === "Delete" && value[place] === groupSign())
    input.setSelectionRange(place + 1, place + 1);
}
