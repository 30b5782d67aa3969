import { observer } from "mobx-react-lite";
import { useEffect, useRef } from "react";
import { focusPageTitle, preserveFocusVisibility } from "../../shared/ui/focus.ts";
import { Icon, IconButton } from "../../shared/ui/Icon.tsx";
import { useTexts } from "../../shared/ui/TextsContext.tsx";
import type { SearchField } from "./SearchField.ts";
import "./search-box.css";

type Props = {
  field: SearchField;
  onOpen?: () => void;
  /** Called by the clear button. By default, that button only closes the field. */
  onClear?: () => void;
};

/** A search button that turns into a text field when the user taps it. */
export const SearchBox = observer(function SearchBox({ field, onOpen, onClear }: Props) {
  const { isOpen, text, open, close, setText, startSearch, closeIfEmpty } = field;
  const texts = useTexts();
  const input = useRef<HTMLInputElement>(null);
  const openButton = useRef<HTMLButtonElement>(null);
  const shouldFocusButton = useRef(false);
  /**
   * When the user turns a phone, this component is mounted again, perhaps while they are typing. Then, focus
   * the field without selecting its text.
   */
  const wasOpen = useRef(isOpen);
  useEffect(() => {
    if (wasOpen.current) input.current?.focus();
    else if (isOpen) input.current?.select();
    else if (shouldFocusButton.current) openButton.current?.focus();
    wasOpen.current = false;
    shouldFocusButton.current = false;
  }, [isOpen]);
  // When the user closes the field, the focus returns to the button that has opened it.
  const closeAndFocusButton = (action: () => void) => {
    shouldFocusButton.current = true;
    action();
  };
  const search = () => {
    if (text === "") return closeAndFocusButton(close);
    // Move the focus out of the field. Otherwise, the phone's keyboard stays open and covers the results.
    preserveFocusVisibility(() => focusPageTitle(input.current));
    startSearch();
  };
  if (!isOpen) {
    return (
      <button
        ref={openButton}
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
        // Closing the field moves everything below it up. Wait until the mouse button is released, so that
        // the click hits its target. If the whole window has lost the focus, the field stays open.
        const closeUnlessFocused = () =>
          setTimeout(() => currentTarget.contains(document.activeElement) || closeIfEmpty());
        const isPressed = document.querySelector(":active") !== null;
        if (isPressed) addEventListener("mouseup", closeUnlessFocused, { once: true });
        else closeUnlessFocused();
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
            // Without this, the Enter key would also press the button that `search` focuses.
            event.preventDefault();
            search();
          }
          if (event.key === "Escape") closeAndFocusButton(close);
        }}
      />
      <IconButton
        src="x.svg"
        label={texts.CLEAR}
        onPointerDown={keepFocus}
        onPress={() => closeAndFocusButton(onClear ?? close)}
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
