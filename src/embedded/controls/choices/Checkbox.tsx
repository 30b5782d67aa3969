import { classNames } from "../../../shared/ui/classNames.ts";
import "./checkbox.css";

type Props = {
  checked: boolean;
  /** The user wants it the other way. */
  onChange: () => void;
  label: string;
  disabled?: boolean | undefined;
  className?: string | undefined;
  /** Of the box itself, by which the page knows it. */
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

/** The box alone, for what is a button itself. */
export function CheckMark({ isChecked }: { isChecked: boolean }) {
  return <span className={classNames("checkbox-checkmark", isChecked && "is-checked")} />;
}
