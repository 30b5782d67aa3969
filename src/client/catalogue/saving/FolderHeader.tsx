import { BackButton } from "../../../shared/ui/headers/BackButton.tsx";
import "../../../shared/ui/headers/standard-header.css";

type Props = {
  title: string;
  onBack?: (() => void) | undefined;
};

/** Shows the name of the folder in which the dashboard will be saved, and a button to leave this folder. */
export function FolderHeader({ title, onBack }: Props) {
  return (
    <header className="standard-header save-as-dialog-header">
      {onBack && <BackButton itemId="backBtn" onPress={onBack} />}
      <h2 tabIndex={-1} className="header-title header-title-long" data-item-id="dashboardPath">
        {title}
      </h2>
    </header>
  );
}
