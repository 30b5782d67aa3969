import { observer } from "mobx-react-lite";
import { useEffect, useId, useRef, useState } from "react";
import { TextBox } from "../../controls/fields/TextBox.tsx";
import type { HostWindow } from "../../host/hostPage.ts";
import { useEmbeddedTexts } from "../../text/EmbeddedTextsContext.tsx";
import { EditDialog } from "../../window/EditDialog.tsx";
import { useUnmount } from "../../window/useUnmount.ts";
import type { ConflictingUpload } from "../ServerImageLibrary.ts";
import { ImageRename, type OnRenamed } from "./ImageRename.ts";
import "./image-rename.css";

type Props = {
  hostContainer: HostWindow;
  /** The upload whose name is already used. */
  imageNode: ConflictingUpload;
  onRenamed: OnRenamed;
};

export const ImageManagerRenameView = observer(function ImageManagerRenameView(props: Props) {
  const { hostContainer, imageNode, onRenamed } = props;
  const texts = useEmbeddedTexts();
  const [state] = useState(() => new ImageRename(imageNode, onRenamed));
  const id = useId();
  const field = useRef<HTMLInputElement>(null);
  const { name } = imageNode;
  // Select only the name without the file extension, so that typing doesn't replace the extension.
  useEffect(() => field.current?.setSelectionRange(0, name.lastIndexOf(".")), [name]);
  // Also cancel the upload if the page closes the window. Otherwise, the server would store the image
  // forever.
  useUnmount(state.cancel);
  return (
    <EditDialog
      exchange={state.exchange}
      className="image-rename-view"
      classPrefix="image-rename"
      title={texts.IMAGE_RENAME}
      saveText={texts.IDS_BTN_RENAME_R}
      canSave={state.canSave}
      draft={state.name}
      onSave={state.rename}
      onClose={() => hostContainer.onCalloutCancel()}
    >
      <label htmlFor={id} className="image-rename-label">
        {texts.IMAGE_NAME_TAKEN}
      </label>
      <TextBox ref={field} id={id} value={state.name} onChange={state.setName} />
    </EditDialog>
  );
});
