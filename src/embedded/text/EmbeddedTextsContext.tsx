import { createContext, type ReactNode, useContext } from "react";
import { TextsProvider } from "../../shared/ui/TextsContext.tsx";
import type { EmbeddedTexts } from "./embeddedTexts.ts";

const EmbeddedTextsContext = createContext<EmbeddedTexts | undefined>(undefined);

type Props = { texts: EmbeddedTexts; children: ReactNode };

/** Provides the texts for the embedded views inside, and for the shared controls in them. */
export function EmbeddedTextsProvider({ texts, children }: Props) {
  return (
    <EmbeddedTextsContext value={texts}>
      <TextsProvider texts={texts}>{children}</TextsProvider>
    </EmbeddedTextsContext>
  );
}

export function useEmbeddedTexts(): EmbeddedTexts {
  const texts = useContext(EmbeddedTextsContext);
  if (!texts) throw new Error("This view needs an EmbeddedTextsProvider around it.");
  return texts;
}
