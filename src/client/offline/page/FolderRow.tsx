import { observer } from "mobx-react-lite";
import { Icon } from "../../../shared/ui/Icon.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import type { OfflineCopies } from "./OfflineCopies.ts";
import { shortenFolderName } from "./shortenFolderName.ts";
import "./folder-row.css";

export const FolderRow = observer(function FolderRow({ copies }: { copies: OfflineCopies }) {
  const { folder: shown, folders, openFolder } = copies;
  const texts = useTexts();
  return (
    <nav className="offline-folders" data-item-id="offlineFolders" aria-label={texts.FOLDERS}>
      {folders.map((folder) => (
        <button
          key={folder.internalId}
          type="button"
          className="offline-folder"
          aria-current={folder === shown}
          onClick={() => void openFolder(folder.internalId)}
        >
          <Icon src={folder === shown ? "open-foldergrid.svg" : "foldergrid.svg"} />
          <span>{shortenFolderName(folder.folderName)}</span>
        </button>
      ))}
    </nav>
  );
});
