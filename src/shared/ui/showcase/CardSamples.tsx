import { useState } from "react";
import { Button } from "../Button.tsx";
import { PageStack, StackedPage } from "../PageStack.tsx";

export function CardSamples() {
  const [shown, setShown] = useState<"first" | "second">("first");
  const isFirst = shown === "first";
  return (
    <>
      <div className="showcase-frame showcase-cards">
        <PageStack shownPage={shown} slide={isFirst ? "right" : "left"}>
          <StackedPage name="first" className="showcase-card">
            <p>The first page keeps its place while the second one shows.</p>
          </StackedPage>
          <StackedPage name="second" className="showcase-card">
            <p>The second page.</p>
          </StackedPage>
        </PageStack>
      </div>
      <Button onPress={() => setShown(isFirst ? "second" : "first")}>Turn the page</Button>
    </>
  );
}
