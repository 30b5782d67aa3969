import { log } from "../../shared/core/log.ts";
import { drawImageToCanvas } from "../../shared/ui/drawImageToCanvas.ts";

const JPEG = "image/jpeg";
/** Enough to read a price tag. The photos of phones have up to ten times as many bytes. */
const MAX_PIXELS = 4_000_000;
const QUALITY = 0.8;

/**
 * Makes a photo smaller, because connections may be slow or paid by the megabyte. Other images, such as
 * screenshots, stay as they are.
 */
export async function shrinkPhoto(photo: File): Promise<File> {
  if (photo.type !== JPEG) return photo;
  const address = URL.createObjectURL(photo);
  try {
    const image = new Image();
    image.src = address;
    await image.decode();
    const canvas = drawImageToCanvas(image, MAX_PIXELS);
    const smaller = await new Promise<Blob | null>((resolve) => {
      canvas.toBlob(resolve, JPEG, QUALITY);
    });
    return smaller && smaller.size < photo.size
      ? new File([smaller], photo.name, { type: JPEG })
      : photo;
  } catch (error) {
    log.warn("A photo goes as it is", error);
    return photo;
  } finally {
    URL.revokeObjectURL(address);
  }
}
