import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { loadTexts } from "../../../shared/text/texts.ts";
import { TextsProvider } from "../../../shared/ui/TextsContext.tsx";
import { LocationStatus } from "./LocationStatus.tsx";

const texts = await loadTexts("english");

test("a location that has sold nothing shows the value 0", async () => {
  const fields = [
    { id: 1, name: "Sales", value: 0 },
    { id: 2, name: "Change", value: -100 },
  ];
  const figures = { dataFieldName: "Sales", dataFieldThisId: 1, dataFieldPercentId: 2 };
  const place = { hostCode: "S-1", fields };
  const { container } = await render(
    <TextsProvider texts={texts}>
      <LocationStatus location={place} figures={figures} />
    </TextsProvider>,
  );
  expect(container.textContent).toBe("-100%0 Sales");
});
