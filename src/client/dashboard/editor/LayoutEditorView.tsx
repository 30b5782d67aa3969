import { observer } from "mobx-react-lite";
import type { CSSProperties } from "react";
import { IconButton } from "../../../shared/ui/Icon.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import { areasOf } from "../../layouts/slots/layoutTypes.ts";
import type { LayoutDraft } from "./LayoutDraft.ts";
import type { LayoutEditor } from "./LayoutEditor.ts";
import { SlotEditor } from "./SlotEditor.tsx";
import { WidgetSelectorView } from "./WidgetSelectorView.tsx";
import "./layout-editor.css";

const MOST_LETTERS = 50;

/** The slots of a layout with the names of what stands in them, each where it will be. */
export const LayoutEditorView = observer(function LayoutEditorView(props: {
  editor: LayoutEditor;
}) {
  const { draft, selector, selectWidgets } = props.editor;
  const { areas, letters } = areasOf(draft.plan.rows);
  return (
    <>
      <TitleField draft={draft} />
      <div className="layout-editor" style={{ gridTemplateAreas: areas }}>
        {draft.slots.map((slot, index) => (
          <SlotEditor
            // biome-ignore lint/suspicious/noArrayIndexKey: a slot is its place.
            key={index}
            slot={slot}
            number={index + 1}
            style={{ gridArea: letters[index] } as CSSProperties}
            onSelect={() => selectWidgets(slot)}
            onRemove={() => draft.removeActive(slot)}
          />
        ))}
      </div>
      {selector && <WidgetSelectorView selector={selector} />}
    </>
  );
});

const TitleField = observer(function TitleField({ draft }: { draft: LayoutDraft }) {
  const texts = useTexts();
  const change = (title: string) => {
    draft.title = title;
  };
  return (
    <div className="layout-title" data-item-id="dashboardTitleContId">
      <input
        type="text"
        className="layout-title-input"
        data-item-id="dashboardTitle"
        aria-label={texts.ENTER_DASHBOARD_TITLE}
        placeholder={texts.ENTER_DASHBOARD_TITLE}
        maxLength={MOST_LETTERS}
        enterKeyHint="done"
        value={draft.title}
        onChange={(event) => change(event.target.value)}
      />
      {draft.title && <IconButton src="x.svg" label={texts.CLEAR} onPress={() => change("")} />}
    </div>
  );
});
