import { observer } from "mobx-react-lite";
import { useState } from "react";
import { Choice, Choices, FixedOrderIcon, SelectedRow } from "../choices/Choices.tsx";
import { ListPicker } from "../choices/ListPicker.ts";
import { ListPickerField, ListPickerPage } from "../choices/ListPickerView.tsx";
import { Segments } from "../fields/Segments.tsx";
import { SearchHeader } from "../headers/SearchHeader.ts";
import { SearchHeaderView } from "../headers/SearchHeaderView.tsx";
import { SimpleHeader } from "../headers/SimpleHeader.tsx";
import { Icon, IconButton } from "../Icon.tsx";
import { Action, Actions } from "../panel/Actions.tsx";
import { Panel, type PanelPage } from "../panel/Panel.ts";
import { ApplyCancelBar, PanelContent, PanelTabs } from "../panel/PanelParts.tsx";
import { PanelView } from "../panel/PanelView.tsx";
import { usePanelPage } from "../panel/panelPage.ts";
import { SettingRow, SettingRows } from "../panel/SettingRow.tsx";
import { useTexts } from "../TextsContext.tsx";
import { MemberSelection } from "./MemberSelection.ts";

const TITLE = "Sales and Plan by Region";
const chartTypes = ["Columns", "Bars", "Lines", "Areas"].map((text) => ({ text, value: text }));

/**
 * The first page of the card. The chart type is chosen from a list, and the measures have their own editor.
 */
class WidgetInfo implements PanelPage {
  readonly name = "widgetInfo";
  readonly panel = new Panel(this);
  readonly measures = new MemberSelection(
    "measures",
    ["Sales", "Plan", "Plan reached"],
    ["Sales", "Plan reached"],
  );
  readonly chartType = new ListPicker(this.panel, {
    name: "showChartTypePickerPanel",
    label: "Graph View",
    options: chartTypes,
    initialSelection: "Columns",
    changesOnDismiss: "wait",
  });

  get isChanged(): boolean {
    return this.chartType.selection?.value !== "Columns";
  }
}

export const WidgetCardSample = observer(function WidgetCardSample() {
  const [opened, setOpened] = useState<{ card: WidgetInfo; target: Element | null }>();
  const isOpen = opened?.card.panel.isOpen ?? false;
  return (
    <>
      <div className="showcase-frame showcase-widget">
        <h3>{TITLE}</h3>
        <IconButton
          src="dots.svg"
          label={`${TITLE}: menu`}
          aria-expanded={isOpen}
          onPress={({ currentTarget }) =>
            setOpened({ card: new WidgetInfo(), target: currentTarget.parentElement })
          }
        />
      </div>
      {opened && (
        <PanelView panel={opened.card.panel} label={TITLE} target={opened.target}>
          {(page) => <Page name={page.name} card={opened.card} />}
        </PanelView>
      )}
    </>
  );
});

function Page({ name, card }: { name: string; card: WidgetInfo }) {
  if (name === "measures") return <Measures measures={card.measures} />;
  if (name === "showChartTypePickerPanel") return <ListPickerPage picker={card.chartType} />;
  return <Overview card={card} />;
}

const Overview = observer(function Overview({ card }: { card: WidgetInfo }) {
  const { chartType, measures, panel } = card;
  const texts = useTexts();
  const [header] = useState(() => new SearchHeader(() => texts, TITLE));
  return (
    <>
      <SearchHeaderView header={header} />
      <Actions>
        <Action icon="dataviewg.svg" text="Grid View" onPress={panel.close} />
        <Action icon="maxg.svg" text="Maximize" onPress={panel.close} />
        <Action icon="exploreg.svg" text="Explore" onPress={panel.close} disabled />
      </Actions>
      <PanelContent>
        <SettingRows>
          <SettingRow label="By" value="Region" />
          <SettingRow
            label="Measures"
            value={measures.selected.join(", ")}
            onPress={() => panel.openPage(measures)}
          />
          <SettingRow label="Sort" value="Sales, descending" />
          <SettingRow label="Date Range" value="1 Jan 2026 - 20 Dec 2026" />
          <ListPickerField picker={chartType} />
        </SettingRows>
      </PanelContent>
      <ApplyCancelBar />
    </>
  );
});

const Measures = observer(function Measures({ measures }: { measures: MemberSelection }) {
  const { all, selected, toggle } = measures;
  const { panel } = usePanelPage();
  const [isEditing, setEditing] = useState(false);
  return (
    <>
      <SimpleHeader title="Measures" onBack={panel.cancelPage}>
        <IconButton
          src="editg.svg"
          label="Edit"
          aria-pressed={isEditing}
          onPress={() => setEditing(!isEditing)}
        />
      </SimpleHeader>
      {isEditing && <MeasureTabs />}
      <PanelContent>
        <Choices label="Measures">
          {all.map((measure) => {
            const isSelected = selected.includes(measure);
            if (!isEditing) {
              return (
                <Choice
                  key={measure}
                  text={measure}
                  checked={isSelected}
                  isFaint={!isSelected}
                  onChoose={() => toggle(measure)}
                />
              );
            }
            return (
              <SelectedRow
                key={measure}
                text={measure}
                isFaint={!isSelected}
                start={
                  <>
                    <FixedOrderIcon />
                    {!isSelected && <Icon src="hidden.svg" />}
                  </>
                }
                end={<IconButton src="trashcang.svg" label={`Remove ${measure}`} />}
              />
            );
          })}
        </Choices>
      </PanelContent>
      <ApplyCancelBar />
    </>
  );
});

function MeasureTabs() {
  const [tab, setTab] = useState<"available" | "selected">("selected");
  return (
    <PanelTabs>
      <Segments
        isFullWidth
        label="Measures"
        segments={[
          { value: "available", text: "Available" },
          { value: "selected", text: "Selected" },
        ]}
        value={tab}
        onChange={setTab}
      />
    </PanelTabs>
  );
}
