const FOLDER = "UploadedImages";

/** The address of a picture that was uploaded to the dashboard server. Kept copies hold it whole. */
export function imageAddress(baseUrl: string, name: string): string {
  if (name.startsWith("data:image/")) return name;
  return `${baseUrl}/${FOLDER}/${encodeURIComponent(name)}`;
}

/** Lets relative references to uploaded pictures lead to the server, from whatever page. */
export function withImageAddresses(markup: string, baseUrl: string): string {
  return markup.replace(
    new RegExp(`([^/])(${FOLDER}/)`, "gi"),
    (_, before: string, reference: string) => `${before}${baseUrl}/${reference}`,
  );
}
