import { observer } from "mobx-react-lite";
import { useEffect, useRef } from "react";
import { focusPage, keepFocusVisibility } from "../../shared/ui/focus.ts";
import { Icon, IconButton } from "../../shared/ui/Icon.tsx";
import { useTexts } from "../../shared/ui/TextsContext.tsx";
import type { SearchField } from "./SearchField.ts";
import "./search-box.css";

type Props = {
  field: SearchField;
  onOpen?: () => void;
  /** Called by the button that clears the field. By default, it only closes the field. */
  onClear?: () => void;
};

/** A button that opens a search field in its place. */
export const SearchBox = observer(function SearchBox({ field, onOpen, onClear }: Props) {
  const { isOpen, text, open, close, setText, submit, closeIfEmpty } = field;
  const texts = useTexts();
  const input = useRef<HTMLInputElement>(null);
  const opener = useRef<HTMLButtonElement>(null);
  const wasLeft = useRef(false);
  /**
   * When the user turns a phone, the field is created again, possibly while they are typing. It then gets the
   * focus, but the text isn't selected.
   */
  const wasOpen = useRef(isOpen);
  useEffect(() => {
    if (wasOpen.current) input.current?.focus();
    else if (isOpen) input.current?.select();
    else if (wasLeft.current) opener.current?.focus();
    wasOpen.current = false;
    wasLeft.current = false;
  }, [isOpen]);
  // When the user closes the field, the focus returns to the button that has opened it.
  const closeBy = (action: () => void) => {
    wasLeft.current = true;
    action();
  };
  const search = () => {
    if (text === "") return closeBy(close);
    // When the field loses the focus, a phone closes its keyboard, which would cover the results.
    keepFocusVisibility(() => focusPage(input.current));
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
  // Keeps the focus in the field when the user taps a button beside it. Otherwise, the field would close.
  const keepFocus = (event: { preventDefault: () => void }) => event.preventDefault();
  return (
    <search
      className="search-box search-box-open"
      onBlur={({ currentTarget, relatedTarget }) => {
        if (currentTarget.contains(relatedTarget)) return;
        // When the field closes, everything below it moves up. Therefore, it waits until the mouse button is
        // released, so that a click still hits its target. If the whole window has lost the focus, the field
        // stays open.
        const leaveSoon = () =>
          setTimeout(() => currentTarget.contains(document.activeElement) || closeIfEmpty());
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
            // Otherwise, the same key would also press the button that gets the focus.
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
