import { createContext, type ReactNode, useContext } from "react";
import type { Texts } from "../text/texts.ts";

const TextsContext = createContext<Texts | undefined>(undefined);

export function TextsProvider({ texts, children }: { texts: Texts; children: ReactNode }) {
  return <TextsContext value={texts}>{children}</TextsContext>;
}

/** Returns the texts in the user's language. */
export function useTexts(): Texts {
  const texts = useContext(TextsContext);
  if (!texts) throw new Error("This view needs a TextsProvider around it.");
  return texts;
}
