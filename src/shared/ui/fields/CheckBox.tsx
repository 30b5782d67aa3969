import type { ComponentProps, ReactNode } from "react";
import { classNames } from "../classNames.ts";
import "./check-box.css";

type Props = Omit<ComponentProps<"input">, "onChange" | "type" | "children"> & {
  children: ReactNode;
  checked: boolean;
  onChange: (isChecked: boolean) => void;
};

export function CheckBox({ children, className, onChange, ...others }: Props) {
  return (
    <label className={classNames("check-box", className)}>
      <input
        {...others}
        type="checkbox"
        className="check-box-input"
        onChange={(event) => onChange(event.target.checked)}
      />
      <span>{children}</span>
    </label>
  );
}
