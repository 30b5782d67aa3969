import type { Viewer } from "../Viewer.ts";
import { openView, type Tool } from "./Tool.ts";

const chooser = (title: string, useNewImageManager: boolean): Tool => ({
  title,
  group: "dashboard",
  open: openView(
    "ImageManagerDialog",
    (viewer) => ({ ...describeChoice(viewer), useNewImageManager }),
    { width: 924, height: 640 },
  ),
});

/** The first dialog gets all images at once. The second one requests each folder separately. */
export const imageTools: readonly Tool[] = [
  chooser("Image Manager", false),
  chooser("Image Folders", true),
];

/** No widget is waiting for an image here. So the page only shows which image the widget would get. */
function describeChoice(viewer: Viewer): object {
  return {
    originalSelectedImage: viewer.chosenImage,
    onSave(path: string, address: string) {
      viewer.chosenImage = path;
      viewer.messages.tell(`${path}: ${address}`);
    },
  };
}
