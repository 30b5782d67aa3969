import { useState } from "react";
import { languageOptions } from "../../text/texts.ts";
import { CheckBox } from "../fields/CheckBox.tsx";
import { PasswordField } from "../fields/PasswordField.tsx";
import { Segments } from "../fields/Segments.tsx";
import { Select } from "../fields/Select.tsx";
import { TextArea } from "../fields/TextArea.tsx";
import { TextField } from "../fields/TextField.tsx";
import { ToggleSwitch } from "../fields/ToggleSwitch.tsx";

export function FieldSamples() {
  const [language, setLanguage] = useState("english");
  const [isChecked, setChecked] = useState(true);
  const [isOn, setOn] = useState(true);
  const [look, setLook] = useState<"grid" | "list">("grid");
  return (
    <>
      <TextField label="User name" defaultValue="demo" autoComplete="off" />
      <PasswordField label="Password" placeholder="Required" autoComplete="off" />
      <TextField
        label="Server address"
        defaultValue="htp:/server"
        error="No server answers there."
      />
      <TextField label="Version" defaultValue="8.1.1" disabled />
      <TextArea label="Comment" rows={3} placeholder="Several lines" />
      <Select label="Language" options={languageOptions} value={language} onChange={setLanguage} />
      <CheckBox checked={isChecked} onChange={setChecked}>
        Keep me logged in
      </CheckBox>
      <ToggleSwitch label="Location" checked={isOn} onChange={setOn} />
      <Segments
        label="Look of the list"
        segments={[
          { value: "grid", text: "Tiles", icon: "gridg.svg" },
          { value: "list", text: "List", icon: "listg.svg" },
        ]}
        value={look}
        onChange={setLook}
      />
    </>
  );
}
