import { observer } from "mobx-react-lite";
import { useEffect, useRef } from "react";
import { focusPage, passFocus } from "../../shared/ui/focus.ts";
import { Icon, IconButton } from "../../shared/ui/Icon.tsx";
import { useTexts } from "../../shared/ui/TextsContext.tsx";
import type { SearchField } from "./SearchField.ts";
import "./search-box.css";

type Props = {
  field: SearchField;
  onOpen?: () => void;
  /** What the cross after the text does, other than to close the field. */
  onClear?: () => void;
};

/** A button that turns into a field, and then searches for what stands in it. */
export const SearchBox = observer(function SearchBox({ field, onOpen, onClear }: Props) {
  const { isOpen, text, open, close, setText, submit, leave } = field;
  const texts = useTexts();
  const input = useRef<HTMLInputElement>(null);
  const opener = useRef<HTMLButtonElement>(null);
  const wasLeft = useRef(false);
  /** A turned phone draws the field anew amid a word. */
  const wasOpen = useRef(isOpen);
  useEffect(() => {
    if (wasOpen.current) input.current?.focus();
    else if (isOpen) input.current?.select();
    else if (wasLeft.current) opener.current?.focus();
    wasOpen.current = false;
    wasLeft.current = false;
  }, [isOpen]);
  // Who closes the field goes on from the button that opened it.
  const closeBy = (action: () => void) => {
    wasLeft.current = true;
    action();
  };
  const search = () => {
    if (text === "") return closeBy(close);
    // A phone's keyboard goes with the focus, and would lie over what is found.
    passFocus(() => focusPage(input.current));
    submit();
  };
  if (!isOpen) {
    return (
      <button
        ref={opener}
        type="button"
        className="search-box"
        data-item-id="searchDashboardButton"
        aria-label={texts.SEARCH}
        onClick={() => (onOpen ?? open)()}
      >
        <Icon src="searchg.svg" />
        <span className="search-box-hint">{texts.SEARCH}</span>
      </button>
    );
  }
  // The field keeps the focus, so that a tap on its buttons is not taken for leaving it.
  const keepFocus = (event: { preventDefault: () => void }) => event.preventDefault();
  return (
    <search
      className="search-box search-box-open"
      onBlur={({ currentTarget, relatedTarget }) => {
        if (currentTarget.contains(relatedTarget)) return;
        // What lies below moves up then, and is not to slip away from a tap or a click on it. Who turns to
        // another window, such as for what to search for, comes back to the field.
        const leaveSoon = () =>
          setTimeout(() => currentTarget.contains(document.activeElement) || leave());
        const isPressed = document.querySelector(":active") !== null;
        if (isPressed) addEventListener("mouseup", leaveSoon, { once: true });
        else leaveSoon();
      }}
    >
      <input
        ref={input}
        type="search"
        data-item-id="searchField"
        aria-label={texts.SEARCH}
        placeholder={texts.SEARCH}
        enterKeyHint="search"
        autoComplete="off"
        autoCapitalize="none"
        autoCorrect="off"
        value={text}
        onInput={(event) => setText(event.currentTarget.value)}
        onKeyDown={(event) => {
          if (event.key === "Enter") {
            // What takes the focus would be pressed by the same key.
            event.preventDefault();
            search();
          }
          if (event.key === "Escape") closeBy(close);
        }}
      />
      <IconButton
        src="x.svg"
        label={texts.CLEAR}
        onPointerDown={keepFocus}
        onPress={() => closeBy(onClear ?? close)}
      />
      <IconButton
        data-item-id="searchDashboardButton"
        src="searchg.svg"
        label={texts.SEARCH}
        onPointerDown={keepFocus}
        onPress={search}
      />
    </search>
  );
});
