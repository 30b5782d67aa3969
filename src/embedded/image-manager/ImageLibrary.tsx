import { createContext, type ReactNode, useContext, useState } from "react";
import { ImageManagerState } from "./ImageManagerState.ts";

const LibraryContext = createContext<ImageManagerState | undefined>(undefined);

/** Lets the image dialogs inside share the loaded library. */
export function ImageLibrary({ children }: { children?: ReactNode }) {
  const [library] = useState(() => new ImageManagerState());
  return <LibraryContext value={library}>{children}</LibraryContext>;
}

/** Returns the library of the `ImageLibrary` around the dialog, or a new one if there is none. */
export function useImageLibrary(): ImageManagerState {
  const shared = useContext(LibraryContext);
  const [own] = useState(() => new ImageManagerState());
  return shared ?? own;
}
