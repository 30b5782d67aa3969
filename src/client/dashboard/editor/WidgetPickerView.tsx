import { observer } from "mobx-react-lite";
import { Choice, Choices } from "../../../shared/ui/choices/Choices.tsx";
import { SimpleHeader } from "../../../shared/ui/headers/SimpleHeader.tsx";
import { EmptyState } from "../../../shared/ui/lists/EmptyState.tsx";
import { ApplyCancelBar, PanelContent } from "../../../shared/ui/panel/PanelParts.tsx";
import { PanelView } from "../../../shared/ui/panel/PanelView.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import { WidgetIcon } from "../../widgets/WidgetIcon.tsx";
import type { WidgetPicker } from "./WidgetPicker.ts";

export const WidgetPickerView = observer(function WidgetPickerView(props: {
  picker: WidgetPicker;
}) {
  const { panel, selectedWidgets, toggleWidget, widgets } = props.picker;
  const { NO_WIDGETS_AVAILABLE, WIDGET_SELECTOR: title } = useTexts();
  return (
    <PanelView
      panel={panel}
      label={title}
      itemId="widgetSelectorDialog"
      className="widgetSelectorDialog"
    >
      {() => (
        <>
          <SimpleHeader title={title} />
          <PanelContent>
            {widgets.length === 0 && (
              <EmptyState icon="dashboardsb.svg" text={NO_WIDGETS_AVAILABLE} />
            )}
            <Choices label={title}>
              {widgets.map((widget) => (
                <Choice
                  key={widget.recordId}
                  start={<WidgetIcon widget={widget} />}
                  text={widget.title}
                  checked={selectedWidgets.includes(widget)}
                  onChoose={() => toggleWidget(widget)}
                  itemId={`checkboxwidgetselector${widget.id}`}
                />
              ))}
            </Choices>
          </PanelContent>
          <ApplyCancelBar cancelId="locationCancelButton" applyId="locationOkButton" />
        </>
      )}
    </PanelView>
  );
});
