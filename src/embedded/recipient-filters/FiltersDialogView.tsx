import { observer } from "mobx-react-lite";
import { useEffect, useState } from "react";
import { Button } from "../controls/Button.tsx";
import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";
import { EditDialog } from "../window/EditDialog.tsx";
import { FilterRow, getFilterRowText } from "./FilterRow.tsx";
import { RecipientFilters, type RecipientFiltersHost } from "./RecipientFilters.ts";
import "./recipient-filters.css";

/** A dialog for the filters of a recipient. The page gets them when the user applies them. */
export const FiltersDialogView = observer(function FiltersDialogView(host: RecipientFiltersHost) {
  const texts = useEmbeddedTexts();
  const [filters] = useState(() => new RecipientFilters(host));
  useEffect(() => {
    filters.host = host;
  });
  return (
    <EditDialog
      exchange={filters.exchange}
      className="recipient-filters-dialog-view"
      classPrefix="recipient-filters"
      title={texts.IDS_CONTEXT_FILTER}
      saveText={texts.IDS_BTN_APPLY_A}
      saveClassName="apply-btn"
      draft={[filters.items]}
      onSave={filters.apply}
      onClose={() => host.hostContainer.onCalloutCancel()}
    >
      <div className="recipient-filters-toolbar">
        <Button
          ui="white"
          text={texts.FILTERS_DIALOG_LOAD_COLLECTION}
          handler={filters.openCollectionsDialog}
        />
        <Button
          ui="white-border-grey"
          text={texts.FILTERS_DIALOG_CREATE_FILTER}
          handler={filters.openNewFilterDialog}
        />
      </div>
      <ul className="filters-dialog-list">
        {filters.sortedItems.map((item, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two filters may be the same.
          <FilterRow key={`filter-${index}`} item={item} filters={filters} />
        ))}
      </ul>
      <Announcement text={filters.lastChangedItems.map(getFilterRowText).join("; ")} />
    </EditDialog>
  );
});

/** The longest time that the page needs to close its own window. */
const CLOSING_MS = 500;

/**
 * Lets screen readers announce what the user has changed in a window of the page. This waits until that
 * window is closed, because nothing below it is announced.
 */
function Announcement({ text }: { text: string }) {
  const [announced, setAnnounced] = useState("");
  useEffect(() => {
    const timer = setTimeout(() => setAnnounced(text), CLOSING_MS);
    return () => clearTimeout(timer);
  }, [text]);
  return (
    <span className="unseen" role="status">
      {announced}
    </span>
  );
}
