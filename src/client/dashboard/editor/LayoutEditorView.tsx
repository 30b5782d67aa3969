import { observer } from "mobx-react-lite";
import { IconButton } from "../../../shared/ui/Icon.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import { gridAreasOf } from "../../layouts/slots/layoutTypes.ts";
import type { LayoutEditor } from "./LayoutEditor.ts";
import { SlotEditor } from "./SlotEditor.tsx";
import "./layout-editor.css";

const MAX_TITLE_LENGTH = 50;

/** Shows the slots of the draft as they are arranged in the layout, with the titles of their widgets. */
export const LayoutEditorView = observer(function LayoutEditorView(props: {
  editor: LayoutEditor;
}) {
  const { draft, removeVisibleWidget, widgetPicker, openWidgetPicker, setTitle } = props.editor;
  const { areas, letters } = gridAreasOf(draft.plan.rows);
  return (
    <>
      <TitleField title={draft.title} onChange={setTitle} />
      <div className="layout-editor" style={{ gridTemplateAreas: areas }}>
        {draft.slots.map((slot, index) => (
          <SlotEditor
            // biome-ignore lint/suspicious/noArrayIndexKey: slots are identified by their position.
            key={index}
            slot={slot}
            number={index + 1}
            style={{ gridArea: letters[index] }}
            isDialogOpen={widgetPicker?.panel.isOpen === true}
            onSelect={() => openWidgetPicker(slot)}
            onRemove={() => removeVisibleWidget(slot)}
          />
        ))}
      </div>
    </>
  );
});

type TitleProps = { title: string; onChange: (title: string) => void };

function TitleField({ title, onChange }: TitleProps) {
  const texts = useTexts();
  return (
    <div className="layout-title" data-item-id="dashboardTitleContId">
      <input
        type="text"
        className="layout-title-input"
        data-item-id="dashboardTitle"
        aria-label={texts.ENTER_DASHBOARD_TITLE}
        placeholder={texts.ENTER_DASHBOARD_TITLE}
        maxLength={MAX_TITLE_LENGTH}
        enterKeyHint="done"
        value={title}
        onInput={(event) => onChange(event.currentTarget.value)}
      />
      {title && <IconButton src="x.svg" label={texts.CLEAR} onPress={() => onChange("")} />}
    </div>
  );
}
