import { type KeyboardEvent, useLayoutEffect, useRef } from "react";
import { classNames } from "../../shared/ui/classNames.ts";
import { joinLinesWithTabs } from "../controls/fields/joinLinesWithTabs.ts";
import { replaceNumpadDecimal } from "../controls/fields/replaceNumpadDecimal.ts";
import { selectAllOnFirstClick } from "../controls/fields/selectAllOnFirstClick.ts";
import { TextBox } from "../controls/fields/TextBox.tsx";
import { findNumberError, formatTypedAmount, getThousandsSeparator } from "./criteria/amounts.ts";

type Props = {
  value: string;
  label: string;
  /** The id of the element that explains why the value is invalid. */
  explainedBy?: string;
  onChange: (text: string) => void;
};

/** A field for a number. It separates the thousands while the user types: "1,234". */
export function AmountBox({ value, label, explainedBy, onChange }: Props) {
  const box = useRef<HTMLInputElement>(null);
  /**
   * How many characters follow the cursor, without thousands separators. Restores the cursor after the
   * separators have moved.
   */
  const behind = useRef<number>(undefined);
  /** The text that the next change inserts. */
  const added = useRef("");
  useLayoutEffect(() => {
    const { current: input } = box;
    if (!input || behind.current === undefined) return;
    let place = value.length;
    for (let left = behind.current; left > 0 && place > 0; place--) {
      if (value[place - 1] !== getThousandsSeparator()) left--;
    }
    input.setSelectionRange(place, place);
    behind.current = undefined;
  });
  const change = (text: string) => {
    const typed = formatTypedAmount(text, value, added.current);
    added.current = "";
    if (typed === undefined) return;
    const cursor = box.current?.selectionStart ?? text.length;
    behind.current = text.slice(cursor).replaceAll(getThousandsSeparator(), "").length;
    onChange(typed);
  };
  const mistake = findNumberError(value);
  return (
    <TextBox
      ref={box}
      className={classNames("cb-value", mistake && "cb-value-invalid")}
      inputMode="decimal"
      aria-label={label}
      aria-describedby={mistake ? explainedBy : undefined}
      value={value}
      isInvalid={mistake !== undefined}
      onMouseDown={selectAllOnFirstClick}
      onKeyDown={(event) => {
        replaceNumpadDecimal(event);
        if (mistake !== "NUMBER_UNCLEAR") skipThousandsSeparator(event);
      }}
      // Reject invalid input here. If it were removed later, the cursor would move.
      onBeforeInput={(event) => {
        const { selectionStart, selectionEnd } = event.currentTarget;
        const { data } = event.nativeEvent;
        const rest = value.slice(selectionEnd ?? value.length);
        const text = value.slice(0, selectionStart ?? value.length) + (data ?? "") + rest;
        added.current = data ?? "";
        if (formatTypedAmount(text, value, added.current) === undefined) event.preventDefault();
      }}
      onPaste={joinLinesWithTabs}
      onDrop={joinLinesWithTabs}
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
  const { selectionStart: place, selectionEnd, value } = input;
  if (place === null || place !== selectionEnd) return;
  if (key === "Backspace" && value[place - 1] === getThousandsSeparator())
    input.setSelectionRange(place - 1, place - 1);
  if (key === "Delete" && value[place] === getThousandsSeparator())
    input.setSelectionRange(place + 1, place + 1);
}
