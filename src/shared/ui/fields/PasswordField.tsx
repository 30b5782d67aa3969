import { type ComponentProps, useLayoutEffect, useRef, useState } from "react";
import { IconButton } from "../Icon.tsx";
import { useTexts } from "../TextsContext.tsx";
import { TextField } from "./TextField.tsx";
import "./password-field.css";

type Props = Omit<ComponentProps<typeof TextField>, "type" | "ref">;

/**
 * A password, which can be looked at while it is typed. The view library would also write a value into
 * the page's markup, where any style sheet can read it letter by letter: it goes to the field alone.
 */
export function PasswordField({ value, ...others }: Props) {
  const texts = useTexts();
  const field = useRef<HTMLInputElement>(null);
  const [isShown, setShown] = useState(false);
  const isEmpty = value === "";
  // The next one that is typed is hidden again.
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
          // The field keeps the focus, and a phone its keyboard.
          onMouseDown={(event) => event.preventDefault()}
          onPress={() => setShown(!isShown)}
        />
      )}
    </div>
  );
}
