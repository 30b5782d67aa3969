const FOLDER = "UploadedImages";

/**
 * Returns the address of an uploaded image. In an offline copy of a dashboard, `name` is a data URL with the
 * image, and is returned unchanged.
 */
export function imageAddress(baseUrl: string, name: string): string {
  if (name.startsWith("data:image/")) return name;
  return `${baseUrl}/${FOLDER}/${encodeURIComponent(name)}`;
}

/** Makes relative addresses in a designer's page refer to the dashboard server. */
export function makeAddressesAbsolute(markup: string, baseUrl: string): string {
  const base = baseUrl && `<base href="${baseUrl.replaceAll('"', "%22")}/">`;
  return base + withImageAddresses(markup, baseUrl);
}

/**
 * Inserts the server's address before the folder of uploaded images. If there is a slash before the folder,
 * the address is already complete.
 */
function withImageAddresses(markup: string, baseUrl: string): string {
  return markup.replace(
    new RegExp(`([^/])(${FOLDER}/)`, "gi"),
    (_, before: string, reference: string) => `${before}${baseUrl}/${reference}`,
  );
}
