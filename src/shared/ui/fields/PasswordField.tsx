import { type ComponentProps, useLayoutEffect, useRef, useState } from "react";
import { IconButton } from "../Icon.tsx";
import { useTexts } from "../TextsContext.tsx";
import { TextField } from "./TextField.tsx";
import "./password-field.css";

type Props = Omit<ComponentProps<typeof TextField>, "type" | "ref">;

/**
 * A password field with a button that shows the password. A script sets the value, because React would also
 * write it into the `value` attribute, which style sheets can read letter by letter.
 */
export function PasswordField({ value, ...others }: Props) {
  const texts = useTexts();
  const field = useRef<HTMLInputElement>(null);
  const [isShown, setShown] = useState(false);
  const isEmpty = value === "";
  // When the user has emptied the field, the next password is hidden again.
  if (isShown && isEmpty) setShown(false);
  useLayoutEffect(() => {
    const { current } = field;
    if (value !== undefined && current && current.value !== value) current.value = String(value);
  });
  return (
    <div className="password-field">
      <TextField
        autoCapitalize="none"
        autoCorrect="off"
        spellCheck={false}
        {...others}
        ref={field}
        type={isShown ? "text" : "password"}
      />
      {!isEmpty && (
        <IconButton
          className="password-eye"
          src={isShown ? "hidden.svg" : "visible.svg"}
          label={texts.SHOW_PASSWORD}
          aria-pressed={isShown}
          // The field keeps the focus, so that a phone's keyboard stays open.
          onMouseDown={(event) => event.preventDefault()}
          onPress={() => setShown(!isShown)}
        />
      )}
    </div>
  );
}
