const ICONS: ReadonlyMap<string, string> = new Map([
  ["image", "image.svg"],
  ["video", "video.svg"],
  ["audio", "audio.svg"],
  ["text", "text.svg"],
  ["zip", "archive.svg"],
  ["pdf", "pdf.svg"],
  ["ppt", "presentation.svg"],
  ["sheet", "sheet.svg"],
  ["orvaneFile", "bookmark.svg"],
  ["noThumb", "nopreview.svg"],
  ["link", "link.svg"],
]);

export function iconOf(fileType: string): string {
  return ICONS.get(fileType) ?? "file.svg";
}
