import type { ComponentProps } from "react";
import { classNames } from "../../../shared/ui/classNames.ts";
import "./text-box.css";

type Props = Omit<ComponentProps<"input">, "onChange"> & {
  value: string;
  onChange: (text: string) => void;
  isInvalid?: boolean | undefined;
};

export function TextBox({ className, onChange, isInvalid, ...others }: Props) {
  return (
    <div className={classNames("orvane-textbox", isInvalid && "is-invalid", className)}>
      <input
        type="text"
        {...others}
        aria-invalid={isInvalid}
        onInput={(event) => onChange(event.currentTarget.value)}
      />
    </div>
  );
}
