import { useMemo, useState } from "react";
import { Button } from "../controls/Button.tsx";
import { Select } from "../controls/choices/Select.tsx";
import { SearchBox } from "../controls/fields/SearchBox.tsx";
import { MessagePanel } from "../controls/MessagePanel.tsx";
import type { WidgetId } from "../host/HostApi.ts";
import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";
import { DialogFrame } from "../window/DialogFrame.tsx";
import { LookupGrid } from "./LookupGrid.tsx";
import { type AdvancedLookup, findLookupEntries, searchEntries } from "./lookups.ts";
import "./lookups.css";

type Props = {
  initialSelectedLookupId?: WidgetId;
  /** The ids and names of all lookups. */
  advancedLookupsOptions?: readonly { readonly key: WidgetId; readonly value: string }[];
  /** Undefined while the page is loading the lookups. */
  advancedLookups?: readonly AdvancedLookup[] | undefined;
  closeHandler: () => void;
};

/** Shows which date each date is compared with, such as "25 Dec 2026" with "26 Dec 2025". */
export function AdvancedLookupCompareView(props: Props) {
  const {
    initialSelectedLookupId,
    advancedLookupsOptions = [],
    advancedLookups,
    closeHandler,
  } = props;
  const texts = useEmbeddedTexts();
  const [id, setId] = useState(initialSelectedLookupId);
  const [search, setSearch] = useState("");
  const entries = findLookupEntries(advancedLookups, id);
  const found = useMemo(() => searchEntries(entries, search), [entries, search]);
  const hasEntries = entries.length > 0;
  const options = advancedLookupsOptions.map(({ key, value }) => ({
    value: String(key),
    label: value,
  }));
  const chosen = options.find(({ value }) => value === String(id)) ?? null;
  return (
    <DialogFrame
      className="advanced-lookup-compare-view"
      classPrefix="advanced-lookup-compare"
      title={texts.ADVANCED_LOOKUP_COMPARE_VIEW}
      isLoading={!advancedLookups}
      onConfirm={closeHandler}
      onClose={closeHandler}
      footer={
        <Button
          ui="blue"
          className="ok-btn"
          text={texts.IDS_BTN_OK_O}
          handler={() => closeHandler()}
        />
      }
    >
      {hasEntries && (
        <SearchBox placeHolder={texts.IDS_BTN_SEARCH_S} value={search} searchHandler={setSearch} />
      )}
      <Select
        className="advanced-lookup-compare-selector"
        label={texts.ADVANCED_LOOKUP_COMPARE_VIEW}
        options={options}
        value={chosen}
        onSelectionChange={({ value }) => setId(value)}
      />
      {hasEntries && <LookupGrid label={chosen?.label ?? texts.DATE_MATCH} entries={found} />}
      <MessagePanel
        text={texts.NO_MAPPINGS_FOR_ADVANCED_LOOKUP}
        isHidden={hasEntries || !advancedLookups}
      />
    </DialogFrame>
  );
}
