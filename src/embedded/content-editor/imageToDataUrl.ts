import { drawImageToCanvas } from "../../shared/ui/drawImageToCanvas.ts";

/** The largest canvas that an iPad can draw. */
const MAX_PIXELS = 16_000_000;
/** Photos are reduced to this size. Phones can't show more, and load the images together with the text. */
const MAX_PHOTO_PIXELS = 2_000_000;
const MAX_LOSSLESS_LENGTH = 400_000;

/**
 * Returns the image as a data URL, in a format that every browser supports. The image is drawn on a canvas,
 * because the security policy of a page may forbid scripts to fetch it.
 */
export async function imageToDataUrl(address: string): Promise<string> {
  const image = new Image();
  image.src = address;
  await image.decode();
  const canvas = drawImageToCanvas(image, MAX_PIXELS);
  const lossless = canvas.toDataURL();
  // Photos are compressed, but screenshots and drawings must stay sharp. Their lossless data is shorter: less
  // than one character for two pixels.
  const isPhoto =
    lossless.length > Math.max(MAX_LOSSLESS_LENGTH, (canvas.width * canvas.height) / 2);
  return isPhoto
    ? drawImageToCanvas(image, MAX_PHOTO_PIXELS, "white").toDataURL("image/jpeg", 0.8)
    : lossless;
}

/**
 * Replaces `blob:` addresses with the data of the images, in case the user saves before the editor has
 * replaced them.
 */
export async function embedBlobImages(markup: string): Promise<string> {
  let embedded = markup;
  for (const address of new Set(markup.match(/blob:[^"'\s]+/g))) {
    embedded = embedded.replaceAll(address, await imageToDataUrl(address).catch(() => address));
  }
  return embedded;
}
