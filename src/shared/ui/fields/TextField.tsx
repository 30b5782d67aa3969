import { type ComponentProps, useId } from "react";
import { classNames } from "../classNames.ts";
import "./text-field.css";

type Props = Omit<ComponentProps<"input">, "onChange"> & {
  label: string;
  /** Shown below the field. */
  error?: string | undefined;
  onChange?: (text: string) => void;
};

/** For web addresses, in which phones would replace unknown words. */
const NO_AUTOCORRECT = { autoCapitalize: "none", autoCorrect: "off" };

export function TextField({ label, error, onChange, className, ...others }: Props) {
  const errorId = useId();
  return (
    <label className="text-field">
      <span className="text-field-label">{label}</span>
      <input
        type="text"
        // Otherwise, browsers would suggest what other users have typed on this device.
        autoComplete="off"
        {...(others.inputMode === "url" && NO_AUTOCORRECT)}
        {...others}
        className={classNames("text-field-input", className)}
        aria-invalid={error ? true : undefined}
        aria-errormessage={error ? errorId : undefined}
        // Not React's `onChange`, which doesn't notice text from scripts, such as those of password managers.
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
