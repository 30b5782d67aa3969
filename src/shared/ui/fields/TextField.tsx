import { type ComponentProps, useId } from "react";
import { classNames } from "../classNames.ts";
import "./text-field.css";

type Props = Omit<ComponentProps<"input">, "onChange"> & {
  label: string;
  /** What is wrong with the value, shown under the field. */
  error?: string | undefined;
  onChange?: (text: string) => void;
};

/** Phones would put words in place of what they don't know. */
const AS_TYPED = { autoCapitalize: "none", autoCorrect: "off" };

/** A line of text. */
export function TextField({ label, error, onChange, className, ...others }: Props) {
  const errorId = useId();
  return (
    <label className="text-field">
      <span className="text-field-label">{label}</span>
      <input
        type="text"
        // Browsers would offer what others have typed on this device.
        autoComplete="off"
        {...(others.inputMode === "url" && AS_TYPED)}
        {...others}
        className={classNames("text-field-input", className)}
        aria-invalid={error ? true : undefined}
        aria-errormessage={error ? errorId : undefined}
        // Here and in all other fields not `onChange`: that misses what scripts in the page write, such as
        // those of password managers.
        onInput={(event) => onChange?.(event.currentTarget.value)}
      />
      {error && (
        <span id={errorId} className="text-field-error" role="alert">
          {error}
        </span>
      )}
    </label>
  );
}
