import { useLayoutEffect, useRef } from "react";
import { TextBox } from "../controls/TextBox.tsx";
import { isAmount, readTyped } from "./criteria/amounts.ts";

type Props = { value: string; label: string; onChange: (text: string) => void };

/** A number that is shown with its thousands apart while it is typed. */
export function AmountBox({ value, label, onChange }: Props) {
  const box = useRef<HTMLInputElement>(null);
  /** How many characters stand behind the cursor, commas aside. */
  const behind = useRef<number>(undefined);
  useLayoutEffect(() => {
    const { current: input } = box;
    if (!input || behind.current === undefined) return;
    let place = value.length;
    for (let left = behind.current; left > 0 && place > 0; place--) {
      if (value[place - 1] !== ",") left--;
    }
    input.setSelectionRange(place, place);
    behind.current = undefined;
  });
  const change = (text: string) => {
    const typed = readTyped(text);
    if (typed === undefined) return;
    const cursor = box.current?.selectionStart ?? text.length;
    behind.current = text.slice(cursor).replaceAll(",", "").length;
    onChange(typed);
  };
  return (
    <TextBox
      ref={box}
      className="cb-value"
      inputMode="decimal"
      aria-label={label}
      value={value}
      isInvalid={!isAmount(value)}
      // What is taken back later moves the cursor.
      onBeforeInput={(event) => {
        if (/[^\d.,\s-]/.test((event.nativeEvent as InputEvent).data ?? "")) event.preventDefault();
      }}
      onChange={change}
    />
  );
}
