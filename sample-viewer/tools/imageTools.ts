import type { Viewer } from "../Viewer.ts";
import { createViewOpener, type Tool } from "./Tool.ts";

const chooser = (title: string, useNewImageManager: boolean): Tool => ({
  title,
  group: "dashboard",
  open: createViewOpener(
    "ImageManagerDialog",
    (viewer) => ({ ...describeChoice(viewer), useNewImageManager }),
    { width: 924, height: 640 },
  ),
});

/** "Image Manager" gets all images at once. "Image Folders" requests each folder separately. */
export const imageTools: readonly Tool[] = [
  chooser("Image Manager", false),
  chooser("Image Folders", true),
];

/** On this page, no widget uses the selected image. A message shows its path and address. */
function describeChoice(viewer: Viewer): object {
  return {
    originalSelectedImage: viewer.selectedImagePath,
    onSave(path: string, address: string) {
      viewer.selectedImagePath = path;
      viewer.messages.showInfo(`${path}: ${address}`);
    },
  };
}
