import { type ReactNode, Suspense, use } from "react";
import { EmbeddedTextsProvider } from "./EmbeddedTextsContext.tsx";
import { loadPageTexts } from "./pageTexts.ts";

/** Gives the texts of the page to the views below, which wait for them. */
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
