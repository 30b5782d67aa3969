import { type KeyboardEvent, useId, useState } from "react";
import { classNames } from "../../../shared/ui/classNames.ts";
import { Icon } from "../../../shared/ui/Icon.tsx";
import { useEmbeddedTexts } from "../../text/EmbeddedTextsContext.tsx";
import "./search-box.css";

type Props = {
  label?: string;
  placeHolder: string;
  /** The text in the field, if the caller controls it. */
  value?: string;
  /** Called after each change of the text, and again when the user presses Enter or the search button. */
  searchHandler: (text: string) => void;
};

export function SearchBox({ label, placeHolder, value, searchHandler }: Props) {
  const texts = useEmbeddedTexts();
  const id = useId();
  const [typed, setTyped] = useState("");
  const text = value ?? typed;
  const search = (searchedText: string) => {
    setTyped(searchedText);
    searchHandler(searchedText);
  };
  // Handles Enter and Escape. Otherwise, they would confirm or close the dialog around the field.
  const onKeyDown = (event: KeyboardEvent) => {
    const isClearing = event.key === "Escape" && text !== "";
    if (!isClearing && event.key !== "Enter") return;
    event.preventDefault();
    search(isClearing ? "" : text);
  };
  const [isFocused, setFocused] = useState(false);
  return (
    <search className="search-box-container">
      {label && (
        <label className="search-box-label" htmlFor={id}>
          {label}
        </label>
      )}
      <div className={classNames("search-box", isFocused && "focused")}>
        <input
          id={id}
          type="search"
          className="search-box-field"
          placeholder={placeHolder}
          aria-label={label ? undefined : placeHolder}
          value={text}
          onInput={(event) => search(event.currentTarget.value)}
          onKeyDown={onKeyDown}
          onFocus={() => setFocused(true)}
          onBlur={() => setFocused(false)}
        />
        <span className="separator" />
        <button
          type="button"
          className="search-button"
          aria-label={texts.IDS_BTN_SEARCH_S}
          onClick={() => searchHandler(text)}
        >
          <Icon src="searchg.svg" />
        </button>
      </div>
    </search>
  );
}
