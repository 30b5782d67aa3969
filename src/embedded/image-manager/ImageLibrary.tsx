import { createContext, type ReactNode, useContext, useState } from "react";
import { ImageManagerState } from "./ImageManagerState.ts";

const LibraryContext = createContext<ImageManagerState | undefined>(undefined);

/** Has the image dialogs in it share what they know of the library. */
export function ImageLibrary({ children }: { children?: ReactNode }) {
  const [library] = useState(() => new ImageManagerState());
  return <LibraryContext value={library}>{children}</LibraryContext>;
}

/** The library that the page has put around a dialog, or one of its own. */
export function useImageLibrary(): ImageManagerState {
  const shared = useContext(LibraryContext);
  const [own] = useState(() => new ImageManagerState());
  return shared ?? own;
}
