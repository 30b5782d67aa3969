import { type ReactNode, useState } from "react";
import { Icon } from "../../../shared/ui/Icon.tsx";
import { Button } from "../Button.tsx";
import { ContextMenu, type MenuEntry } from "../ContextMenu.tsx";
import { ButtonStyleRadios, type RadioOption } from "../choices/ButtonStyleRadios.tsx";
import { Checkbox } from "../choices/Checkbox.tsx";
import { CheckList } from "../choices/CheckList.tsx";
import { Radio } from "../choices/Radio.tsx";
import { SegmentedButton } from "../choices/SegmentedButton.tsx";
import { MultiSelect, type Option, Select } from "../choices/Select.tsx";
import { FileUpload } from "../fields/FileUpload.tsx";
import { SearchBox } from "../fields/SearchBox.tsx";
import { TextArea } from "../fields/TextArea.tsx";
import { TextBox } from "../fields/TextBox.tsx";
import { IconButton } from "../IconButton.tsx";
import { LoadingMask } from "../LoadingMask.tsx";
import { Breadcrumbs } from "../lists/Breadcrumbs.tsx";
import { PillBox } from "../lists/PillBox.tsx";
import { SimpleListView } from "../lists/SimpleListView.tsx";
import { MessagePanel } from "../MessagePanel.tsx";
import { PlainTextContentView } from "../PlainTextContentView.tsx";
import { Tooltip } from "../Tooltip.tsx";
import { Folders, KnownFolders } from "./Folders.tsx";
import "./controls-page.css";

const KINDS = [
  "blue",
  "green",
  "grey",
  "white",
  "white-border-grey",
  "transparent",
  "segmented-button-grey",
] as const;

const REGIONS = ["Benelux", "France", "Germany North", "Germany South", "Iberia", "Ireland"];
const options: readonly Option[] = REGIONS.map((name) => ({ value: name, label: name }));
const groups = [
  { label: "North", options: options.slice(0, 3) },
  { label: "South", options: options.slice(3, 5) },
];

const commands: readonly MenuEntry[] = [
  { text: "Sort", act: () => undefined },
  { text: "Show on Graph", act: () => undefined, isTicked: true },
  "line",
  { text: "Mix", items: [{ text: "Column", act: () => undefined }] },
  { text: "Not Now" },
];

/** A page with all controls of the embedded views, in all their states. */
export function ControlsPage() {
  const [said, setSaid] = useState("");
  const say = (text: string) => setSaid(text);
  return (
    <main className="controls-page">
      <p role="status">{said || "What a control reports stands here."}</p>
      <Part title="Button">
        {KINDS.map((kind) => (
          <Button key={kind} ui={kind} text={kind} handler={() => say(kind)} />
        ))}
        <Button ui="blue" text="disabled" disabled handler={() => say("disabled")} />
        <Button ui="white" text="with icon" icon={<Icon src="add.svg" />} />
        <IconButton
          src="trashcang.svg"
          label="Delete"
          isDestructive
          onPress={() => say("Delete")}
        />
      </Part>
      <Part title="ContextMenu">
        <MenuSample onChoose={say} />
      </Part>
      <Part title="Select">
        <Select label="Region" options={options} initialValue="France" width="200px" />
        <Select label="Grouped" options={groups} width="200px" />
        <Select label="Disabled" options={options} initialValue="Iberia" isDisabled width="200px" />
        <Select label="Wrong" options={options} initialValue="Ireland" isInvalid width="200px" />
        <Several />
      </Part>
      <Part title="Fields">
        <Texts say={say} />
      </Part>
      <Part title="Check boxes and choices">
        <Choices say={say} />
      </Part>
      <Part title="Lists">
        <CheckList
          label="Widgets"
          items={[
            { id: 1, text: "Sales", checked: true },
            { id: 2, text: "Tab: Products" },
            { id: 3, text: "Best-selling products", parentId: 2 },
          ]}
          onChange={(checked) => say(checked.map(({ text }) => text).join(", "))}
        />
        <SimpleListView label="Regions" items={REGIONS} cellRenderer={(name) => name} />
        <Breadcrumbs
          label="Folder"
          path={["Images", "Logos", "2026"].map((text) => ({ text, onClick: () => say(text) }))}
        />
        <Pills />
      </Part>
      <Part title="Folders">
        <Folders say={say} />
        <KnownFolders say={say} />
      </Part>
      <Part title="In place of content">
        <div className="controls-box">
          <MessagePanel text="There is nothing here." />
        </div>
        <div className="controls-box">
          <LoadingMask isShown />
        </div>
        <PlainTextContentView content="<p>Plain <b>words</b> of a text,<p>1 &lt; 2" />
        <Tooltip text="An explanation">
          <button type="button">Point here</button>
        </Tooltip>
      </Part>
    </main>
  );
}

function Part({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section>
      <h2>{title}</h2>
      <div className="controls-row">{children}</div>
    </section>
  );
}

function Several() {
  const [value, setValue] = useState(options.slice(0, 2));
  return (
    <MultiSelect
      label="Several"
      options={options}
      value={value}
      onSelectionChange={(chosen) => setValue([...chosen])}
      width="300px"
      className="embedded-select-multi-select-container"
      classNamePrefix="embedded-select-multi-select"
    />
  );
}

function Texts({ say }: { say: (text: string) => void }) {
  const [text, setText] = useState("12,345");
  return (
    <>
      <SearchBox placeHolder="Search" searchHandler={say} />
      <TextBox value={text} onChange={setText} aria-label="Value" />
      <TextArea value={text} onChange={setText} aria-label="Several Lines" />
      <FileUpload
        buttonText="Add Image"
        accept=".png,.jpg"
        onChange={({ target }) => say(target.files?.[0]?.name ?? "")}
      />
    </>
  );
}

function Choices({ say }: { say: (text: string) => void }) {
  const [isChecked, setChecked] = useState(true);
  const [radios, setRadios] = useState<readonly RadioOption[]>(
    ["add", "link", "trashcang", "check"].map((name, index) => ({
      value: name,
      name: "tool",
      icon: <Icon src={`${name}.svg`} />,
      label: name,
      description: "",
      selected: index === 0,
      isDisabled: index === 2,
    })),
  );
  return (
    <>
      <Checkbox label="Detailed Date" checked={isChecked} onChange={() => setChecked(!isChecked)} />
      <Checkbox label="Disabled" checked disabled onChange={() => say("disabled")} />
      <Radio label="One of Two" checked={isChecked} onChange={() => setChecked(true)} />
      <Radio label="The Other" checked={!isChecked} onChange={() => setChecked(false)} />
      <SegmentedButton
        label="View"
        segments={[
          { id: "card", icon: <Icon src="gridg.svg" />, label: "Cards" },
          { id: "list", icon: <Icon src="listg.svg" />, label: "List" },
        ]}
        onChange={say}
      />
      <ButtonStyleRadios label="Tool" options={radios} optionsSetter={setRadios} />
    </>
  );
}

function Pills() {
  const [pills, setPills] = useState(REGIONS.map((text) => ({ text })));
  return (
    <PillBox
      pills={pills}
      actionLabel="Filters"
      actionHandler={() => setPills(REGIONS.map((text) => ({ text })))}
      removeHandler={(gone) => setPills(pills.filter((pill) => pill !== gone))}
      clearHandler={() => setPills([])}
    />
  );
}

function MenuSample({ onChoose }: { onChoose: (text: string) => void }) {
  const [button, setButton] = useState<Element>();
  return (
    <>
      <button type="button" onClick={({ currentTarget }) => setButton(currentTarget)}>
        Commands
      </button>
      {button && (
        <ContextMenu
          label="Commands"
          entries={commands}
          beside={button}
          onSelect={({ text }) => {
            setButton(undefined);
            onChoose(text);
          }}
          onClose={() => setButton(undefined)}
        />
      )}
    </>
  );
}
