import { observer } from "mobx-react-lite";
import { Segments } from "../../../shared/ui/fields/Segments.tsx";
import type { App } from "../../app/App.ts";

/**
 * Lets the user choose whether the members' column of a grid stays visible when the grid scrolls sideways.
 */
export const ColumnLockOption = observer(function ColumnLockOption({ app }: { app: App }) {
  const { home, texts, user } = app;
  return (
    <section className="settings-group lock-columns-option" data-item-id="columnLockOption">
      <span>{texts.LOCK_COLUMNS}</span>
      <Segments
        label={texts.LOCK_COLUMNS}
        segments={[
          { value: "auto", text: texts.COLUMN_LOCK_OPTION_AUTO },
          { value: "on", text: texts.COLUMN_LOCK_OPTION_ON },
          { value: "off", text: texts.COLUMN_LOCK_OPTION_OFF },
        ]}
        value={user.lockColumn}
        onChange={(choice) => void home.settings.setColumnLock(choice)}
      />
    </section>
  );
});
