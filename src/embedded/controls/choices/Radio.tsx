import type { ComponentProps } from "react";
import { classNames } from "../../../shared/ui/classNames.ts";
import "./radio.css";

type Props = Omit<ComponentProps<"input">, "onChange" | "type"> & {
  label: string;
  onChange: () => void;
};

/** One of a few choices that exclude each other; those of one `name` belong together. */
export function Radio({ label, className, onChange, ...others }: Props) {
  return (
    <label className={classNames("embedded-radio", className)}>
      <input type="radio" {...others} onChange={onChange} />
      {label}
    </label>
  );
}
