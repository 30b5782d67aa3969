import { observer } from "mobx-react-lite";
import { leadOn } from "../../../shared/ui/fields/leadOn.ts";
import { PasswordField } from "../../../shared/ui/fields/PasswordField.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import type { PasswordChange } from "./PasswordChange.ts";

/** Used while the form is empty, so that browsers don't fill in a stored password. */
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
      {/* Without a user name, password managers might fill in a colleague's password, and then replace it
         with the new one. */}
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
