import type { ComponentProps } from "react";
import "./text-area.css";

type Props = Omit<ComponentProps<"textarea">, "onChange"> & {
  value: string;
  onChange: (text: string) => void;
};

export function TextArea({ onChange, ...others }: Props) {
  return (
    <textarea
      className="embedded-text-area"
      rows={3}
      spellCheck
      {...others}
      onInput={(event) => onChange(event.currentTarget.value)}
    />
  );
}
