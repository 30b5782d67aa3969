import { observer } from "mobx-react-lite";
import { useState } from "react";
import { format } from "../../text/texts.ts";
import { Button } from "../Button.tsx";
import { Choice, Choices, ChoicesTitle, SelectedRow } from "../choices/Choices.tsx";
import { FilterRow } from "../choices/FilterRow.tsx";
import { Pills } from "../choices/Pills.tsx";
import { CheckBox } from "../fields/CheckBox.tsx";
import { Segments } from "../fields/Segments.tsx";
import { TextField } from "../fields/TextField.tsx";
import { SearchHeader } from "../headers/SearchHeader.ts";
import { SearchHeaderView } from "../headers/SearchHeaderView.tsx";
import { SimpleHeader } from "../headers/SimpleHeader.tsx";
import { IconButton } from "../Icon.tsx";
import { Panel } from "../panel/Panel.ts";
import {
  ApplyCancelBar,
  PanelButtons,
  PanelContent,
  PanelFields,
  PanelListFooter,
  PanelTabs,
} from "../panel/PanelParts.tsx";
import { PanelView } from "../panel/PanelView.tsx";
import { usePanelPage } from "../panel/panelPage.ts";
import { useTexts } from "../TextsContext.tsx";
import { MemberSelection } from "./MemberSelection.ts";

const stores =
  "Dublin,Cork,Galway,Limerick,Amsterdam,Rotterdam,Utrecht,Antwerp,Ghent,Hamburg,Berlin,Bremen,Hanover,Munich,Stuttgart,Nuremberg";

export function FilterPanelSample() {
  const [filter] = useState(
    () =>
      new MemberSelection("filtersDialog", stores.split(","), ["Amsterdam", "Antwerp", "Ghent"]),
  );
  const [panel, setPanel] = useState<Panel>();
  return (
    <>
      <Button onPress={() => setPanel(new Panel(filter))}>Filters</Button>
      {panel && (
        <PanelView panel={panel} label="Filters" edge="right" itemId="filtersbar">
          {(page) => (page === filter ? <Filters filter={filter} /> : <Members filter={filter} />)}
        </PanelView>
      )}
    </>
  );
}

const Filters = observer(function Filters({ filter }: { filter: MemberSelection }) {
  const { panel } = usePanelPage();
  const [tab, setTab] = useState<"saved" | "available">("available");
  const [savePanel, setSavePanel] = useState<Panel>();
  const openMembers = () => panel.openPage({ name: "filterCollection" });
  return (
    <>
      <SimpleHeader title="Filters" />
      <PanelTabs>
        <Segments
          isFullWidth
          label="Filters"
          segments={[
            { value: "saved", text: "Saved" },
            { value: "available", text: "Available" },
          ]}
          value={tab}
          onChange={setTab}
        />
      </PanelTabs>
      <PanelContent isLoading={tab === "saved"}>
        <ChoicesTitle>Workspace Filters</ChoicesTitle>
        <FilterRow name="Region" onPress={openMembers}>
          <Pills names={[]} />
        </FilterRow>
        <FilterRow
          name="Store"
          onPress={openMembers}
          end={
            filter.selected.length > 0 && (
              <IconButton src="x.svg" label="Clear: Store" onPress={filter.clear} />
            )
          }
        >
          <Pills names={filter.selected} />
        </FilterRow>
        <FilterRow
          name="Department"
          onPress={openMembers}
          end={<IconButton src="lock.svg" label="Unlock Department" />}
        >
          <Pills isExcluded names={["Food"]} />
        </FilterRow>
      </PanelContent>
      <ApplyCancelBar>
        <Button onPress={() => setSavePanel(new Panel({ name: "saveFilterSet" }))}>
          Save Filters
        </Button>
      </ApplyCancelBar>
      {savePanel && (
        <PanelView panel={savePanel} label="Save Filters">
          {() => <NameDialog onDone={savePanel.close} />}
        </PanelView>
      )}
    </>
  );
});

function NameDialog({ onDone }: { onDone: () => void }) {
  const [name, setName] = useState("");
  return (
    <>
      <SimpleHeader title="Save Filters" />
      <PanelFields>
        <TextField label="Name" value={name} onChange={setName} />
      </PanelFields>
      <PanelButtons>
        <Button onPress={onDone}>Cancel</Button>
        <Button kind="primary" disabled={name.trim() === ""} onPress={onDone}>
          Save
        </Button>
      </PanelButtons>
    </>
  );
}

const Members = observer(function Members({ filter }: { filter: MemberSelection }) {
  const { all, selected: selectedStores, clear, toggle } = filter;
  const { panel, onBack } = usePanelPage();
  const texts = useTexts();
  const [header] = useState(() => new SearchHeader(() => texts, "Store"));
  const [tab, setTab] = useState<"available" | "selected">("available");
  const [isExcluded, setExcluded] = useState(false);
  const selected = format(texts.SELECTED_WITH_NUM, selectedStores.length);
  return (
    <>
      <SearchHeaderView header={header} onBack={onBack} />
      <PanelTabs count={selected}>
        <Segments
          isFullWidth
          label="Store"
          segments={[
            { value: "available", text: texts.AVAILABLE },
            { value: "selected", text: selected },
          ]}
          value={tab}
          onChange={setTab}
        />
      </PanelTabs>
      <PanelContent>
        <Choices label="Store">
          {tab === "selected"
            ? selectedStores.map((store) => (
                <SelectedRow
                  key={store}
                  text={store}
                  end={
                    <IconButton
                      src="x.svg"
                      label={`Remove ${store}`}
                      onPress={() => toggle(store)}
                    />
                  }
                />
              ))
            : all.map((store) => (
                <Choice
                  key={store}
                  text={store}
                  checked={selectedStores.includes(store)}
                  onChoose={() => toggle(store)}
                />
              ))}
        </Choices>
      </PanelContent>
      <PanelListFooter>
        <Button kind="text" onPress={clear}>
          {texts.CLEAR}
        </Button>
        <CheckBox checked={isExcluded} onChange={setExcluded}>
          {texts.EXCLUDE}
        </CheckBox>
      </PanelListFooter>
      <PanelButtons>
        <Button kind="primary" onPress={panel.showPreviousPage}>
          {texts.DONE}
        </Button>
      </PanelButtons>
    </>
  );
});
