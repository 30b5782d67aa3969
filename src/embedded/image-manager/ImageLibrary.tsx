import { createContext, type ReactNode, useContext, useState } from "react";
import { ServerImageLibrary } from "./ServerImageLibrary.ts";

const LibraryContext = createContext<ServerImageLibrary | undefined>(undefined);

/** Lets the image dialogs inside share the loaded library. */
export function ImageLibrary({ children }: { children?: ReactNode }) {
  const [library] = useState(() => new ServerImageLibrary());
  return <LibraryContext value={library}>{children}</LibraryContext>;
}

/** Returns the library of the `ImageLibrary` around the dialog, or a new one if there is none. */
export function useImageLibrary(): ServerImageLibrary {
  const shared = useContext(LibraryContext);
  const [own] = useState(() => new ServerImageLibrary());
  return shared ?? own;
}
