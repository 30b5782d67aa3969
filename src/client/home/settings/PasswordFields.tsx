import { observer } from "mobx-react-lite";
import { focusNextEmptyField } from "../../../shared/ui/fields/focusNextEmptyField.ts";
import { PasswordField } from "../../../shared/ui/fields/PasswordField.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import type { PasswordChange } from "./PasswordChange.ts";

/** Used while the form is empty, so that browsers don't fill in a stored password. */
const PLACEHOLDER_USER_NAME = "-";

export const PasswordFields = observer(function PasswordFields(props: {
  passwordChange: PasswordChange;
}) {
  const { passwordChange } = props;
  const texts = useTexts();
  const fields = [
    ["oldPassword", "oldPasswordTextFieldId", texts.IDS_ST_OLD_PASSWORD_L],
    ["newPassword", "newPasswordTextFieldId", texts.IDS_ST_NEW_PASSWORD_N],
    ["newPasswordRepeated", "retypePasswordTextFieldId", texts.IDS_ST_RETYPE_PASSWORD_R],
  ] as const;
  return (
    <>
      {/* Without a user name, password managers might fill in a colleague's password, and then replace it
         with the new one. */}
      <input
        hidden
        name="username"
        autoComplete="username"
        value={passwordChange.isEmpty ? PLACEHOLDER_USER_NAME : passwordChange.userName}
        readOnly
      />
      {fields.map(([name, id, label]) => (
        <PasswordField
          key={name}
          name={name}
          data-item-id={id}
          label={label}
          autoComplete={name === "oldPassword" ? "current-password" : "new-password"}
          value={passwordChange[name]}
          onKeyDown={focusNextEmptyField}
          onChange={(text) => {
            passwordChange[name] = text;
          }}
        />
      ))}
    </>
  );
});
