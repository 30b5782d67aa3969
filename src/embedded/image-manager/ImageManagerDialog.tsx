import { observer } from "mobx-react-lite";
import { useState } from "react";
import { format } from "../../shared/text/texts.ts";
import { Icon } from "../../shared/ui/Icon.tsx";
import { escapeMarkup } from "../../shared/ui/Messages.ts";
import { RemoteImage } from "../../shared/ui/RemoteImage.tsx";
import { useIsNearScreen } from "../../shared/ui/useIsNearScreen.ts";
import { FileUpload } from "../controls/fields/FileUpload.tsx";
import { NestedList } from "../controls/folders/NestedList.tsx";
import type { ItemPath } from "../controls/folders/tree.ts";
import type { HostWindow } from "../host/hostPage.ts";
import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";
import { useDialog } from "../window/DialogFrame.tsx";
import { EditDialog } from "../window/EditDialog.tsx";
import { useUnmount } from "../window/useUnmount.ts";
import { type OnSave, readStoredPath, saveChosenImage } from "./chosenImage.ts";
import { ImageFolders } from "./ImageFolders.ts";
import { useImageLibrary } from "./ImageLibrary.tsx";
import { ImageManager } from "./ImageManager.ts";
import { describeSize } from "./imageNodes.ts";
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
    const selected = readStoredPath(originalSelectedImage);
    return isLarge ? new ImageFolders(selected) : new ImageManager(selected, library);
  });
  const { browser, exchange } = images;
  return (
    <EditDialog
      exchange={exchange}
      className="image-manager-view"
      part="image-manager"
      title={texts.IMAGE_MANAGER}
      confirmClass="save-btn"
      cancelClass="cancel-btn"
      canSave={!browser.isMultiSelecting}
      draft={undefined}
      onSave={() => exchange.save(() => saveChosenImage(browser.selected, onSave))}
      onClose={() => hostContainer.onCalloutCancel()}
    >
      {images instanceof ImageManager ? <Library images={images} /> : <Folders images={images} />}
    </EditDialog>
  );
});

function Folders({ images }: { images: ImageFolders }) {
  const { confirm } = useDialog();
  return (
    <div className="image-manager-browser">
      <NestedList
        browser={images.browser}
        canSearch={false}
        picture={drawThumbnail}
        onOpen={confirm}
      />
    </div>
  );
}

const Library = observer(function Library({ images }: { images: ImageManager }) {
  const { browser, upload, deleteNodes, abortRequests } = images;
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
    <NestedList
      browser={browser}
      picture={drawThumbnail}
      describe={describeSize}
      onOpen={confirm}
      onDeleteNodes={askToDelete}
      addButton={
        <FileUpload
          className="add-img-btn"
          buttonText={texts.IMAGE_MANAGER_UPLOAD_IMAGE}
          accept={ACCEPTED}
          onChange={({ target }) => {
            const [file] = target.files ?? [];
            if (file) void upload(file);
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
  const [place, isNear] = useIsNearScreen();
  const [hasCome, setCome] = useState(false);
  const sign = <Icon src="image.svg" className="image-missing" />;
  return (
    <span ref={place} className="image-thumbnail">
      {!src && sign}
      {src && (isNear || hasCome) && (
        <RemoteImage
          src={src}
          alt=""
          draggable={false}
          standIn={sign}
          onLoad={() => setCome(true)}
        />
      )}
    </span>
  );
}
