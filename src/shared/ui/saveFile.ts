/** The download begins after the click has been dealt with. */
const RELEASE_MS = 10_000;

/** Offers a file to the user as a download of the browser. */
export function saveFile(file: File): void {
  const link = document.createElement("a");
  link.href = URL.createObjectURL(file);
  link.download = file.name;
  link.click();
  setTimeout(() => URL.revokeObjectURL(link.href), RELEASE_MS);
}
