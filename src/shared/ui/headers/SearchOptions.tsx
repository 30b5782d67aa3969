import { useState } from "react";
import { CheckBox } from "../fields/CheckBox.tsx";
import { Select } from "../fields/Select.tsx";
import { FloatingLayer } from "../floating/FloatingLayer.tsx";
import { useTexts } from "../TextsContext.tsx";
import type { SearchSettings } from "./SearchHeader.ts";

type Props = {
  settings: SearchSettings;
  target: Element;
  /** Called without settings if the user has left the page. */
  onClose: (settings?: SearchSettings) => void;
};

/** The settings of a search. They apply when the panel closes. */
export function SearchOptions({ settings, target, onClose }: Props) {
  const texts = useTexts();
  const [newSettings, setNewSettings] = useState(settings);
  const hostCode = texts.IDS_KEY_HOSTCODE;
  return (
    <FloatingLayer
      label={texts.SETTINGS}
      className="search-settings"
      target={target}
      alignment="tr-br"
      onClose={(cause) => (cause === "left" ? onClose() : onClose(newSettings))}
    >
      <div className="search-settings-fields">
        <Select
          label={texts.IDS_BTN_VIEW_E}
          data-item-id="viewBy"
          options={[
            { value: "0", text: texts.MEMBER_NAME },
            { value: "1", text: hostCode.charAt(0).toUpperCase() + hostCode.slice(1) },
          ]}
          value={newSettings.viewBy}
          onChange={(viewBy) => setNewSettings({ ...newSettings, viewBy })}
        />
        <Select
          label={texts.SEARCH_TYPE}
          data-item-id="searchType"
          options={[
            { value: "contains", text: texts.CONTAINS },
            { value: "start", text: texts.STARTS_WITH },
          ]}
          value={newSettings.searchType}
          onChange={(searchType) => setNewSettings({ ...newSettings, searchType })}
        />
        <CheckBox
          data-item-id="caseSensitive"
          checked={newSettings.caseSensitive}
          onChange={(caseSensitive) => setNewSettings({ ...newSettings, caseSensitive })}
        >
          {texts.CASE_SENSITIVE}
        </CheckBox>
      </div>
    </FloatingLayer>
  );
}
