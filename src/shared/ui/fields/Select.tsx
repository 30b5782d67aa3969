import type { ComponentProps } from "react";
import { classNames } from "../classNames.ts";
import "./select.css";

type Props<Value extends string> = Omit<ComponentProps<"select">, "onChange" | "children"> & {
  label: string;
  options: readonly { readonly value: Value; readonly text: string }[];
  /** Shown while nothing is selected. */
  placeholder?: string;
  /** Empty while nothing is selected. */
  value: Value | "";
  onChange: (value: Value) => void;
};

/** A native drop-down list with a label. */
export function Select<Value extends string>(props: Props<Value>) {
  const { label, options, placeholder, className, onChange, ...others } = props;
  const selectedText = options.find(({ value }) => value === props.value)?.text ?? placeholder;
  return (
    <label className="select">
      <span className="select-label">{label}</span>
      <span className="select-face" data-text={selectedText}>
        <select
          {...others}
          className={classNames("select-input", className)}
          onChange={(event) => {
            const selectedOption =
              options[event.target.selectedIndex - (placeholder === undefined ? 0 : 1)];
            if (selectedOption) onChange(selectedOption.value);
          }}
        >
          {placeholder !== undefined && (
            <option value="" disabled hidden>
              {placeholder}
            </option>
          )}
          {options.map(({ value, text }) => (
            <option key={value} value={value}>
              {text}
            </option>
          ))}
        </select>
      </span>
    </label>
  );
}
