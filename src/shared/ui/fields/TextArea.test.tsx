import { useState } from "react";
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { hand } from "../../../../tests/hand.ts";
import { TextArea } from "./TextArea.tsx";

function Comment() {
  const [text, setText] = useState("Look: !");
  return <TextArea label="Comment" value={text} onChange={setText} />;
}

test("line breaks in text from a slide or a note stay line breaks when it is pasted", async () => {
  await render(<Comment />);
  const field = page.getByRole("textbox");
  await hand.click(field);
  await hand.press("End", "ArrowLeft");
  await hand.paste([["Sales up\vMargin\u2028down"]]);
  await hand.type("?");
  await expect.element(field).toHaveValue("Look: Sales up\nMargin\ndown\n?!");
});
