const FOLDER = "UploadedImages";

/** The address of a picture that was uploaded to the dashboard server. Kept copies hold it whole. */
export function imageAddress(baseUrl: string, name: string): string {
  if (name.startsWith("data:image/")) return name;
  return `${baseUrl}/${FOLDER}/${encodeURIComponent(name)}`;
}

/** Lets relative references in a page lead to the server, where it was written for. */
export function withServerAddresses(markup: string, baseUrl: string): string {
  const base = baseUrl && `<base href="${baseUrl.replaceAll('"', "%22")}/">`;
  return base + withImageAddresses(markup, baseUrl);
}

/** Uploaded pictures are known by their folder, unless the page says where that lies. */
function withImageAddresses(markup: string, baseUrl: string): string {
  return markup.replace(
    new RegExp(`([^/])(${FOLDER}/)`, "gi"),
    (_, before: string, reference: string) => `${before}${baseUrl}/${reference}`,
  );
}
