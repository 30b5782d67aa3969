import { classNames } from "../../../shared/ui/classNames.ts";
import "./checkbox.css";

type Props = {
  checked: boolean;
  /** Called when the user clicks the checkbox. The caller must then change `checked`. */
  onChange: () => void;
  label: string;
  disabled?: boolean | undefined;
  className?: string | undefined;
  /** The id and class of the input element, by which the host page finds it. */
  box?: { readonly id: string; readonly className?: string };
};

export function Checkbox({ checked, onChange, label, disabled, className, box }: Props) {
  return (
    <label className={classNames("orvane-checkbox", className)}>
      <input
        type="checkbox"
        id={box?.id}
        className={classNames("checkbox-input", box?.className)}
        checked={checked}
        disabled={disabled}
        onChange={onChange}
      />
      <CheckMark isChecked={checked} />
      <span className={classNames("label", disabled && "disabled-label")}>{label}</span>
    </label>
  );
}

/** Draws only the box of a checkbox, for use inside a button. */
export function CheckMark({ isChecked }: { isChecked: boolean }) {
  return <span className={classNames("checkbox-checkmark", isChecked && "is-checked")} />;
}
