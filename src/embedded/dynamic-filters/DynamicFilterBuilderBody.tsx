import { observer } from "mobx-react-lite";
import { createContext, type ReactNode, useEffect, useState } from "react";
import { Icon } from "../../shared/ui/Icon.tsx";
import { ignoreSecondClick } from "../../shared/ui/input/taps.ts";
import { Button } from "../controls/Button.tsx";
import { Select } from "../controls/choices/Select.tsx";
import { useRequiredContext } from "../host/useRequiredContext.ts";
import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";
import { CancelButton, DialogFrame } from "../window/DialogFrame.tsx";
import { AdvancedOptions } from "./AdvancedOptions.tsx";
import { CriteriaBuilder } from "./CriteriaBuilder.tsx";
import { DynamicFilter } from "./DynamicFilter.ts";
import { Field } from "./Field.tsx";
import type { FilterHost } from "./FilterHost.ts";
import "./dynamic-filters.css";

const FilterContext = createContext<DynamicFilter | undefined>(undefined);

/** Holds the filter that the user creates or edits, for the view inside. */
export function DynamicFilterState({ children, ...host }: FilterHost & { children?: ReactNode }) {
  const [filter] = useState(() => new DynamicFilter(host));
  useEffect(() => {
    filter.host = host;
  });
  return <FilterContext value={filter}>{children}</FilterContext>;
}

/** A dialog that builds a filter from rules about figures. */
export const DynamicFilterBuilderBody = observer(function DynamicFilterBuilderBody() {
  const texts = useEmbeddedTexts();
  const filter = useRequiredContext(FilterContext, "DynamicFilterState");
  const { key, storedKey, areAdvancedOptionsShown, wasSaved, canSave } = filter;
  const confirm = wasSaved ? filter.askNameAndSave : filter.applyAndClose;
  return (
    <DialogFrame
      className="dynamic-filters-dialog-view"
      classPrefix="dynamic-filters"
      title={[texts.DYNAMIC_FILTER, filter.name].filter(Boolean).join(": ")}
      exchange={filter.exchange}
      onConfirm={canSave ? confirm : undefined}
      onClose={() => filter.host.closeView()}
      draft={filter.draft}
      footer={
        <>
          <Button
            ui="white"
            className="save-btn"
            text={texts.IDS_BTN_SAVE_S}
            disabled={!canSave}
            handler={filter.askNameAndSave}
          />
          <span className="spacer" />
          <Button
            ui="blue"
            className="apply-btn"
            text={texts.IDS_BTN_APPLY_A}
            hidden={wasSaved}
            disabled={!canSave}
            handler={filter.applyAndClose}
          />
          <CancelButton className="cancel-btn" />
        </>
      }
    >
      <Field label={texts.IDS_ST_ACCUMULATE_BY_A}>
        <Select
          label={texts.IDS_ST_ACCUMULATE_BY_A}
          width="300px"
          options={filter.keys}
          value={key ?? { keyId: -1, value: "-1", label: texts.IDS_ST_KEY_LIST_NONE }}
          isDisabled={storedKey !== undefined}
          onSelectionChange={filter.setKey}
        />
      </Field>
      <CriteriaBuilder filter={filter} />
      <button
        type="button"
        className="dynamic-filters-subheader"
        aria-expanded={areAdvancedOptionsShown}
        onClick={ignoreSecondClick(filter.toggleAdvancedOptions)}
      >
        <Icon src="next.svg" />
        {texts.IDS_ST_ADVANCED_OPTIONS}
      </button>
      {areAdvancedOptionsShown && <AdvancedOptions filter={filter} />}
    </DialogFrame>
  );
});
