import type { ReactNode } from "react";
import { classNames } from "../../../shared/ui/classNames.ts";
import "./button-style-radios.css";

export interface RadioOption<Value extends string = string> {
  readonly value: Value;
  /** The name of the group, which is the same in all its options. */
  readonly name: string;
  readonly icon: ReactNode;
  readonly label: string;
  /** Not shown by the radio button. The caller can show the description of the selected option. */
  readonly description: string;
  readonly selected: boolean;
  readonly isDisabled?: boolean;
}

type Props<Value extends string> = {
  /** The name of the group for screen readers. */
  label: string;
  options: readonly RadioOption<Value>[];
  optionsSetter: (options: readonly RadioOption<Value>[]) => void;
};

/** Radio buttons that look like squares with an icon. */
export function ButtonStyleRadios<Value extends string>(props: Props<Value>) {
  const { label, options, optionsSetter } = props;
  const choose = (chosen: RadioOption<Value>) =>
    optionsSetter(options.map((option) => ({ ...option, selected: option === chosen })));
  return (
    <div className="button-style-radio-group" role="radiogroup" aria-label={label}>
      {options.map((option) => (
        <label
          key={option.value}
          className={classNames(
            "button-style-radio",
            option.selected && "radio-checked",
            option.isDisabled && "radio-disabled",
          )}
        >
          <input
            type="radio"
            className="radio-input"
            name={option.name}
            checked={option.selected}
            disabled={option.isDisabled}
            onChange={() => choose(option)}
          />
          <span className="radio-icon">{option.icon}</span>
          <span className="radio-label">{option.label}</span>
        </label>
      ))}
    </div>
  );
}
