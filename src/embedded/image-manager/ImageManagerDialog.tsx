import { observer } from "mobx-react-lite";
import { useState } from "react";
import { format } from "../../shared/text/texts.ts";
import { Icon } from "../../shared/ui/Icon.tsx";
import { escapeMarkup } from "../../shared/ui/Messages.ts";
import { RemoteImage } from "../../shared/ui/RemoteImage.tsx";
import { useIsNearScreen } from "../../shared/ui/useIsNearScreen.ts";
import { FileUpload } from "../controls/fields/FileUpload.tsx";
import { FolderBrowserView } from "../controls/folders/FolderBrowserView.tsx";
import type { ItemPath } from "../controls/folders/tree.ts";
import type { HostWindow } from "../host/hostPage.ts";
import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";
import { useDialog } from "../window/DialogFrame.tsx";
import { EditDialog } from "../window/EditDialog.tsx";
import { useUnmount } from "../window/useUnmount.ts";
import { ImageFolders } from "./ImageFolders.ts";
import { useImageLibrary } from "./ImageLibrary.tsx";
import { ImageManager } from "./ImageManager.ts";
import { formatImageSize } from "./imageNodes.ts";
import { type OnSave, parseImagePath, saveSelectedImage } from "./selectedImage.ts";
import "./image-manager.css";

const ACCEPTED = ".jpg,.jpeg,.png,.gif,.svg,.bmp";

type Props = {
  hostContainer: HostWindow;
  /** The path of the current image. */
  originalSelectedImage?: string;
  onSave: OnSave;
  /**
   * If true, folders are loaded one by one, and the user can only select images. Meant for large libraries.
   */
  useNewImageManager?: boolean;
};

export const ImageManagerDialog = observer(function ImageManagerDialog(props: Props) {
  const { hostContainer, originalSelectedImage, onSave, useNewImageManager: isLarge } = props;
  const texts = useEmbeddedTexts();
  const library = useImageLibrary();
  const [images] = useState(() => {
    const selected = parseImagePath(originalSelectedImage);
    return isLarge ? new ImageFolders(selected) : new ImageManager(selected, library);
  });
  const { folderBrowser, exchange } = images;
  return (
    <EditDialog
      exchange={exchange}
      className="image-manager-view"
      classPrefix="image-manager"
      title={texts.IMAGE_MANAGER}
      saveClassName="save-btn"
      cancelClassName="cancel-btn"
      canSave={!folderBrowser.isMultiSelecting}
      draft={undefined}
      onSave={() => exchange.save(() => saveSelectedImage(folderBrowser.selected, onSave))}
      onClose={() => hostContainer.onCalloutCancel()}
    >
      {images instanceof ImageManager ? (
        <EditableLibrary images={images} />
      ) : (
        <ReadOnlyLibrary images={images} />
      )}
    </EditDialog>
  );
});

function ReadOnlyLibrary({ images }: { images: ImageFolders }) {
  const { confirm } = useDialog();
  return (
    <div className="image-manager-browser">
      <FolderBrowserView
        browser={images.folderBrowser}
        canSearch={false}
        renderImage={drawThumbnail}
        onOpen={confirm}
      />
    </div>
  );
}

const EditableLibrary = observer(function EditableLibrary({ images }: { images: ImageManager }) {
  const { folderBrowser, uploadToOpenFolder, deleteNodes, abortRequests } = images;
  useUnmount(abortRequests);
  const texts = useEmbeddedTexts();
  const { ask, confirm } = useDialog();
  // Deleted images can't be restored, and any dashboard may show them.
  const askToDelete = async (paths: readonly ItemPath[]) => {
    const names = paths.map((path) => `"${path.at(-1)}"`).join(", ");
    const question = escapeMarkup(format(texts.CONFIRM_DELETING_ITEMS, names));
    if (await ask(question)) await deleteNodes(paths);
  };
  return (
    <FolderBrowserView
      browser={folderBrowser}
      renderImage={drawThumbnail}
      getDescription={formatImageSize}
      onOpen={confirm}
      onDeleteNodes={askToDelete}
      addButton={
        <FileUpload
          className="add-img-btn"
          buttonText={texts.IMAGE_MANAGER_UPLOAD_IMAGE}
          accept={ACCEPTED}
          onChange={({ target }) => {
            const [file] = target.files ?? [];
            if (file) void uploadToOpenFolder(file);
          }}
        />
      }
    />
  );
});

const drawThumbnail = ({ thumbnailUrl }: { thumbnailUrl?: string | undefined }) => (
  <Thumbnail key={thumbnailUrl} src={thumbnailUrl} />
);

/**
 * The image has no alternative text, because its name is beside it. If the user scrolls past before it has
 * loaded, it is removed, so that visible images load first.
 */
function Thumbnail({ src }: { src: string | undefined }) {
  const [container, isNear] = useIsNearScreen();
  const [hasLoaded, setLoaded] = useState(false);
  const missingIcon = <Icon src="image.svg" className="image-missing" />;
  return (
    <span ref={container} className="image-thumbnail">
      {!src && missingIcon}
      {src && (isNear || hasLoaded) && (
        <RemoteImage
          src={src}
          alt=""
          draggable={false}
          fallback={missingIcon}
          onLoad={() => setLoaded(true)}
        />
      )}
    </span>
  );
}
