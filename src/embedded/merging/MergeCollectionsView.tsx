import { observer } from "mobx-react-lite";
import { createContext, type ReactNode, useState } from "react";
import { type JsonObject, toObject } from "../../shared/core/json.ts";
import { readTextOrNumber } from "../../shared/core/readers.ts";
import { ButtonStyleRadios, type RadioOption } from "../controls/choices/ButtonStyleRadios.tsx";
import { Checkbox } from "../controls/choices/Checkbox.tsx";
import { SimpleListView } from "../controls/lists/SimpleListView.tsx";
import { firePageEvent } from "../host/events.ts";
import type { HostWindow } from "../host/hostPage.ts";
import { useRequiredContext } from "../host/useRequiredContext.ts";
import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";
import type { EmbeddedTexts } from "../text/embeddedTexts.ts";
import { EditDialog } from "../window/EditDialog.tsx";
import { MergeCollections, type MergeTarget, type MergeType } from "./MergeCollections.ts";
import {
  MergeAllIcon,
  MergeCheckedIcon,
  MergeDifferentIcon,
  MergeSharedIcon,
} from "./mergeIcons.tsx";
import "./merge-collections.css";

type MergeSource = Pick<MergeTarget, "keyId" | "dimId" | "collections">;

const MergeContext = createContext<MergeSource | undefined>(undefined);

/** Provides the key and dimension of the members to the view inside. */
export function MergeCollectionState({
  children,
  ...source
}: MergeSource & { children?: ReactNode }) {
  return <MergeContext value={source}>{children}</MergeContext>;
}

type Props = Omit<MergeTarget, "keyId" | "dimId"> & { hostContainer: HostWindow };

/** Merges several collections into one, which the host page saves. */
export const MergeCollectionsView = observer(function MergeCollectionsView(props: Props) {
  const { hostContainer, ...target } = props;
  const texts = useEmbeddedTexts();
  const source = useRequiredContext(MergeContext, "MergeCollectionState");
  const [state] = useState(() => new MergeCollections({ ...source, ...target }));
  const types = listMergeTypes(texts, state.mergeType);
  const close = () => hostContainer.onCalloutCancel();
  const closeAndPassToPage = () => {
    close();
    if (state.mergedCollection)
      firePageEvent("mergecollectionsreadytosave", state.mergedCollection);
  };
  return (
    <EditDialog
      exchange={state.exchange}
      className="merge-collections-dialog-view"
      classPrefix="merge-collections"
      title={texts.MERGE_COLLECTIONS}
      saveText={texts.IDS_BTN_SAVE_S}
      saveClassName="save-btn"
      cancelClassName="cancel-btn"
      draft={[state.mergeType, state.entries, state.excludesMembers]}
      onSave={state.merge}
      onDone={closeAndPassToPage}
      onClose={close}
    >
      <h3 className="merge-method-header">{texts.MERGE_METHOD}</h3>
      <ButtonStyleRadios
        label={texts.MERGE_METHOD}
        options={types}
        optionsSetter={(options) => {
          const chosen = options.find(({ selected }) => selected);
          if (chosen) state.selectMergeType(chosen.value);
        }}
      />
      <p className="merge-method-description" aria-live="polite">
        {types.find(({ selected }) => selected)?.description}
      </p>
      <SimpleListView
        className="collections-to-merge-list"
        label={texts.MERGE_COLLECTIONS}
        items={state.entries}
        cellRenderer={(entry) => (
          <Checkbox
            className="collections-to-merge-list-item"
            label={collectionNameOf(entry)}
            checked={entry.checked}
            disabled={!state.canCheckCollections}
            onChange={() => state.toggleCollection(entry)}
          />
        )}
      />
      <Checkbox
        className="collections-to-merge-list-exclude"
        label={texts.EXCLUDE_MEMBERS}
        checked={state.excludesMembers}
        onChange={state.toggleMemberExclusion}
      />
    </EditDialog>
  );
});

/** Pages take collections from different lists, which contain the name in different fields. */
function collectionNameOf({
  name,
  collectionName,
  text,
  displayText,
  collection,
}: JsonObject): string {
  const names = [name, collectionName, text, displayText, toObject(collection).name];
  return names.map(readTextOrNumber).find(Boolean) ?? "";
}

function listMergeTypes(
  texts: EmbeddedTexts,
  selectedType: MergeType,
): readonly RadioOption<MergeType>[] {
  const types = [
    ["all", texts.ALL, texts.COLLECTION_MERGE_DESC_ALL, MergeAllIcon],
    ["shared", texts.SHARED, texts.COLLECTION_MERGE_DESC_SHARED, MergeSharedIcon],
    ["different", texts.DIFFERENT, texts.COLLECTION_MERGE_DESC_DIFF, MergeDifferentIcon],
    [
      "sharedChecked",
      texts.SHARED_CHECKED,
      texts.COLLECTION_MERGE_DESC_SHARED_CHECKED,
      MergeCheckedIcon,
    ],
  ] as const;
  return types.map(([value, label, description, TypeIcon]) => ({
    value,
    label,
    description,
    name: "mergeType",
    icon: <TypeIcon />,
    selected: value === selectedType,
  }));
}
