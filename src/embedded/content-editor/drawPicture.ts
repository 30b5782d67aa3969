import { drawWithin } from "../../shared/ui/drawWithin.ts";

/** More than this, an iPad doesn't draw at once. */
const MOST_PIXELS = 16_000_000;
/** Each phone loads a picture with its text, and none shows more of a photo. */
const MOST_PIXELS_OF_PHOTO = 2_000_000;
const SMALL_LENGTH = 400_000;

/**
 * As a picture that every browser knows, which what other programs hand over may not be. The policy of a
 * page may also keep scripts from reading such an address, but not from drawing it.
 */
export async function drawPicture(address: string): Promise<string> {
  const picture = new Image();
  picture.src = address;
  await picture.decode();
  const canvas = drawWithin(picture, MOST_PIXELS);
  const exact = canvas.toDataURL();
  // Screens and drawings, which have to stay sharp, take far less than a letter for two pixels.
  const isPhoto = exact.length > Math.max(SMALL_LENGTH, (canvas.width * canvas.height) / 2);
  return isPhoto
    ? drawWithin(picture, MOST_PIXELS_OF_PHOTO, "white").toDataURL("image/jpeg", 0.8)
    : exact;
}

/** Markup with the pictures themselves, also if it is saved before the editor has got all of them. */
export async function withWholePictures(markup: string): Promise<string> {
  let whole = markup;
  for (const address of new Set(markup.match(/blob:[^"'\s]+/g))) {
    whole = whole.replaceAll(address, await drawPicture(address).catch(() => address));
  }
  return whole;
}
