import { observer } from "mobx-react-lite";
import { type ReactNode, useLayoutEffect, useRef, useState } from "react";
import { IconButton } from "../Icon.tsx";
import { useBackAction, useBackHandler } from "../panel/panelPage.ts";
import { useTexts } from "../TextsContext.tsx";
import { BackButton } from "./BackButton.tsx";
import type { SearchHeader } from "./SearchHeader.ts";
import { SearchOptions } from "./SearchOptions.tsx";
import "./standard-header.css";
import "./search-header.css";

type Props = {
  header: SearchHeader;
  /** What the back icon does. See `useBackAction`. */
  onBack?: (() => void) | null | undefined;
  subTitle?: string | undefined;
  /** Buttons between the title and the search buttons. */
  children?: ReactNode;
};

export const SearchHeaderView = observer(function SearchHeaderView(props: Props) {
  const { header, subTitle, children } = props;
  const onBack = useBackAction(props.onBack);
  const texts = useTexts();
  const [settingsTarget, setSettingsTarget] = useState<Element | null>(null);
  const { isFieldOpen, isSearchActive } = header;
  const element = useRef<HTMLElement>(null);
  // When the search field with the focus disappears, the title gets the focus.
  useLayoutEffect(() => {
    if (!isFieldOpen) return;
    return () => {
      if (document.activeElement !== document.body) return;
      element.current?.querySelector<HTMLElement>(".header-title")?.focus();
    };
  }, [isFieldOpen]);
  return (
    <header ref={element} className="standard-header">
      {onBack && <BackButton itemId="backBtn" onPress={onBack} />}
      <div className="search-header-texts">
        {isFieldOpen ? <SearchField header={header} /> : <Title header={header} />}
        {subTitle && <span className="filter-item-sub-title">{subTitle}</span>}
      </div>
      {children}
      {isSearchActive && (
        <IconButton
          data-item-id="clearSearchBtn"
          src="x.svg"
          label={texts.CLEAR}
          onPress={header.clearSearch}
        />
      )}
      {header.canSearch && (
        <IconButton
          data-item-id="searchBtn"
          src="searchg.svg"
          label={texts.SEARCH}
          onPress={() => header.openOrSubmitSearch()}
        />
      )}
      {isFieldOpen && header.hasSettings && (
        <IconButton
          data-item-id="settingsBtn"
          src="dots.svg"
          label={texts.SETTINGS}
          aria-expanded={settingsTarget !== null}
          onPress={(event) => setSettingsTarget(event.currentTarget.closest("header"))}
        />
      )}
      {settingsTarget && (
        <SearchOptions
          settings={header.searchSettings}
          target={settingsTarget}
          onClose={(settings) => {
            setSettingsTarget(null);
            if (settings) header.setSearchSettings(settings);
          }}
        />
      )}
    </header>
  );
});

const SearchField = observer(function SearchField({ header }: { header: SearchHeader }) {
  const texts = useTexts();
  useBackHandler(header.clearSearch);
  return (
    <input
      type="text"
      enterKeyHint="search"
      autoComplete="off"
      autoCapitalize="none"
      autoCorrect="off"
      className="header-title header-text-input"
      data-item-id="title"
      aria-label={header.placeholder || texts.SEARCH}
      placeholder={header.placeholder}
      // biome-ignore lint/a11y/noAutofocus: the field replaces the button that was just tapped.
      autoFocus
      value={header.searchText}
      onInput={(event) => {
        header.searchText = event.currentTarget.value;
      }}
      onKeyDown={(event) => {
        if (event.key === "Enter") {
          // The title replaces the field, and gets the focus. Without this, the same key would also press the
          // title.
          event.preventDefault();
          header.openOrSubmitSearch();
        }
        if (event.key !== "Escape") return;
        // Otherwise, Escape would also close the panel.
        event.preventDefault();
        header.clearSearch();
      }}
    />
  );
});

/**
 * A tap on the title also opens the search field. If there are results, the field contains the previous
 * search.
 */
const Title = observer(function Title({ header }: { header: SearchHeader }) {
  if (!header.canSearch) {
    return (
      <h2 tabIndex={-1} className="header-title header-title-long" data-item-id="title">
        {header.title}
      </h2>
    );
  }
  return (
    <h2 tabIndex={-1} className="search-header-heading">
      <button
        type="button"
        className="header-title"
        data-item-id="title"
        onClick={() => header.openOrSubmitSearch(header.isSearchActive)}
      >
        <span className="header-title-long">{header.title}</span>
      </button>
    </h2>
  );
});
