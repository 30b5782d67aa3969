import { classNames } from "../classNames.ts";
import "./toggle-switch.css";

type Props = {
  label: string;
  checked: boolean;
  onChange: (isChecked: boolean) => void;
  disabled?: boolean;
  className?: string;
  itemId?: string;
};

export function ToggleSwitch(props: Props) {
  const { label, checked, onChange, disabled, className, itemId } = props;
  return (
    <div className={classNames("orvane-toggle-container", className)}>
      <label className="orvane-toggle">
        <span>{label}</span>
        <input
          type="checkbox"
          role="switch"
          className="orvane-toggle-input"
          data-item-id={itemId}
          checked={checked}
          aria-checked={checked}
          disabled={disabled}
          onChange={(event) => onChange(event.target.checked)}
        />
        <span className="slider" />
        <span className="toggle" />
      </label>
    </div>
  );
}
