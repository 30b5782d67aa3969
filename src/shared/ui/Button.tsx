import type { ComponentProps, MouseEvent } from "react";
import { classNames } from "./classNames.ts";
import "./button.css";

export type PressHandler = (event: MouseEvent<HTMLButtonElement>) => void;

type Props = Omit<ComponentProps<"button">, "onClick"> & {
  /** "text" has no background, for less important actions. */
  kind?: "primary" | "quiet" | "text";
  onPress?: PressHandler;
};

export function Button({ kind = "quiet", className, onPress, ...others }: Props) {
  return (
    <button
      type="button"
      {...others}
      className={classNames(
        "button",
        `button-${kind}`,
        kind === "primary" && "secondary-background-color secondary-font-color",
        className,
      )}
      onClick={onPress}
    />
  );
}
