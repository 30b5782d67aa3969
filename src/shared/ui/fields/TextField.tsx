import { type ComponentProps, useId, useLayoutEffect, useRef } from "react";
import { classNames } from "../classNames.ts";
import "./text-field.css";

type Props = Omit<ComponentProps<"input">, "onChange"> & {
  label: string;
  /** What is wrong with the value, shown under the field. */
  error?: string | undefined;
  onChange?: (text: string) => void;
};

/** A line of text. With the type "password", password managers know it too. */
export function TextField({ label, error, onChange, className, ...others }: Props) {
  const errorId = useId();
  return (
    <label className="text-field">
      <span className="text-field-label">{label}</span>
      <input
        type="text"
        {...others}
        {...useUnwritten(others)}
        className={classNames("text-field-input", className)}
        aria-invalid={error ? true : undefined}
        aria-errormessage={error ? errorId : undefined}
        onChange={(event) => onChange?.(event.target.value)}
      />
      {error && (
        <span id={errorId} className="text-field-error" role="alert">
          {error}
        </span>
      )}
    </label>
  );
}

/**
 * The view library would also write a value into the page's markup, where any style sheet can read it
 * letter by letter. So a password goes to the field alone.
 */
function useUnwritten({ type, value }: ComponentProps<"input">): ComponentProps<"input"> {
  const ref = useRef<HTMLInputElement>(null);
  const isSecret = type === "password" && value !== undefined;
  useLayoutEffect(() => {
    const { current } = ref;
    if (isSecret && current && current.value !== value) current.value = String(value);
  });
  return isSecret ? { ref, value: undefined } : {};
}
