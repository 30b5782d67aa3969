import { useState } from "react";
import { Button } from "../Button.tsx";
import { Card, Cards } from "../Cards.tsx";

export function CardSamples() {
  const [shown, setShown] = useState<"first" | "second">("first");
  const isFirst = shown === "first";
  return (
    <>
      <div className="showcase-frame showcase-cards">
        <Cards shown={shown} slide={isFirst ? "right" : "left"}>
          <Card name="first" className="showcase-card">
            <p>The first page keeps its place while the second one shows.</p>
          </Card>
          <Card name="second" className="showcase-card">
            <p>The second page.</p>
          </Card>
        </Cards>
      </div>
      <Button onPress={() => setShown(isFirst ? "second" : "first")}>Turn the page</Button>
    </>
  );
}
