import { observer } from "mobx-react-lite";
import type { ReactNode } from "react";
import { format } from "../../../shared/text/texts.ts";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import { gridAreasOf, readLayoutPlan } from "../../layouts/slots/layoutTypes.ts";
import type { Widget } from "../../widgets/Widget.ts";
import { WidgetIcon } from "../../widgets/WidgetIcon.tsx";
import type { LayoutWizard } from "./LayoutWizard.ts";
import { BACKGROUND_COLORS, LAYOUT_OPTIONS } from "./wizardOptions.ts";
import "./layout-wizard.css";

type Props = { wizard: LayoutWizard; widgets: readonly Widget[] };

/** Shows the layouts and the colours that the user can select, and lists the widgets of the dashboard. */
export const LayoutWizardPage = observer(function LayoutWizardPage({ wizard, widgets }: Props) {
  const texts = useTexts();
  const colorNames = texts.BACKGROUND_COLOR_NAMES.split(", ");
  return (
    <div className="layout-wizard">
      <h1 className="unseen">{texts.CHANGE_LAYOUT}</h1>
      <fieldset data-item-id="sgLayoutBtnId">
        <legend className="wizard-heading">{format(texts.LAYOUT_SELECT, 1)}</legend>
        <div className="wizard-layouts">
          {LAYOUT_OPTIONS.map(({ layoutType, id, text }) => (
            <label key={id} className="wizard-layout">
              <input
                type="radio"
                className="wizard-input"
                name="layout"
                data-item-id={id}
                checked={wizard.layoutType === layoutType}
                onChange={() => {
                  wizard.layoutType = layoutType;
                }}
              />
              <LayoutImage layoutType={layoutType} />
              {text}
            </label>
          ))}
        </div>
      </fieldset>
      <fieldset data-item-id="colorDataViewId">
        <legend className="wizard-heading">
          {format(texts.LAYOUT_SELECT_BACKGROUND_COLOR, 2)}
        </legend>
        <div className="wizard-colors">
          {BACKGROUND_COLORS.map((color, index) => (
            <input
              key={color}
              type="radio"
              className="wizard-color"
              name="background"
              aria-label={colorNames[index]}
              style={{ backgroundColor: color }}
              checked={wizard.background === color}
              onChange={() => {
                wizard.background = color;
              }}
            />
          ))}
        </div>
      </fieldset>
      <section>
        <h2 className="wizard-heading">{texts.DASHBOARD_WIDGETS}</h2>
        <ul className="wizard-widgets" data-item-id="wizardListId">
          {widgets.map((widget) => (
            <li key={widget.recordId} className="wizard-widget">
              <WidgetIcon widget={widget} />
              <span className="wizard-widget-name">{widget.title}</span>
            </li>
          ))}
        </ul>
      </section>
    </div>
  );
});

/** A small drawing of the layout's slots. */
function LayoutImage({ layoutType }: { layoutType: string }): ReactNode {
  const { areas, letters } = gridAreasOf(readLayoutPlan({ layoutType }).rows);
  return (
    <span className="layout-picture" style={{ gridTemplateAreas: areas }} aria-hidden="true">
      {letters.map((letter) => (
        <span key={letter} className="layout-picture-slot" style={{ gridArea: letter }} />
      ))}
    </span>
  );
}
