import { observer } from "mobx-react-lite";
import { leadOn } from "../../../shared/ui/fields/leadOn.ts";
import { PasswordField } from "../../../shared/ui/fields/PasswordField.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import type { PasswordChange } from "./PasswordChange.ts";

/** For this name, no browser fills in an old password before anybody wants another one. */
const NOBODY = "-";

export const PasswordFields = observer(function PasswordFields(props: {
  password: PasswordChange;
}) {
  const { password } = props;
  const texts = useTexts();
  const fields = [
    ["oldPassword", "oldPasswordTextFieldId", texts.IDS_ST_OLD_PASSWORD_L],
    ["newPassword", "newPasswordTextFieldId", texts.IDS_ST_NEW_PASSWORD_N],
    ["newPasswordRepeated", "retypePasswordTextFieldId", texts.IDS_ST_RETYPE_PASSWORD_R],
  ] as const;
  return (
    <>
      {/* Without it, password managers fill in, and then replace, what they keep for a colleague. */}
      <input
        hidden
        name="username"
        autoComplete="username"
        value={password.isBlank ? NOBODY : password.userName}
        readOnly
      />
      {fields.map(([name, id, label]) => (
        <PasswordField
          key={name}
          name={name}
          data-item-id={id}
          label={label}
          autoComplete={name === "oldPassword" ? "current-password" : "new-password"}
          value={password[name]}
          onKeyDown={leadOn}
          onChange={(text) => {
            password[name] = text;
          }}
        />
      ))}
    </>
  );
});
