import { type ReactNode, Suspense, use } from "react";
import { EmbeddedTextsProvider } from "./EmbeddedTextsContext.tsx";
import { loadPageTexts } from "./pageTexts.ts";

/** Provides the texts of the page for the views inside, which appear when the texts have loaded. */
export function PageTexts({ children }: { children: ReactNode }) {
  return (
    <Suspense>
      <Loaded>{children}</Loaded>
    </Suspense>
  );
}

function Loaded({ children }: { children: ReactNode }) {
  return <EmbeddedTextsProvider texts={use(loadPageTexts())}>{children}</EmbeddedTextsProvider>;
}
