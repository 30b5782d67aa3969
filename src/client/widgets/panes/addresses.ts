const FOLDER = "UploadedImages";

/**
 * The address of an uploaded image. In copies on the device, the name is a data URL that contains the image.
 */
export function imageAddress(baseUrl: string, name: string): string {
  if (name.startsWith("data:image/")) return name;
  return `${baseUrl}/${FOLDER}/${encodeURIComponent(name)}`;
}

/** Makes relative addresses in a page refer to the server, as its author expects. */
export function withServerAddresses(markup: string, baseUrl: string): string {
  const base = baseUrl && `<base href="${baseUrl.replaceAll('"', "%22")}/">`;
  return base + withImageAddresses(markup, baseUrl);
}

/** Uploaded images are recognised by their folder, unless the page has a full address. */
function withImageAddresses(markup: string, baseUrl: string): string {
  return markup.replace(
    new RegExp(`([^/])(${FOLDER}/)`, "gi"),
    (_, before: string, reference: string) => `${before}${baseUrl}/${reference}`,
  );
}
