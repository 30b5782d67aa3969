import { useState } from "react";
import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { tap } from "../../../tests/tap.ts";
import { ignoreStraySecondHalves } from "./secondHalves.ts";

ignoreStraySecondHalves(".own");

type Change = "stays" | "is drawn anew inside" | "moves away" | "is covered" | "goes";

/** Two buttons, of which the first changes once it is tapped. The second lies beside and beneath it. */
function Pair({ change, onTap }: { change: Change; onTap: (name: string) => void }) {
  const [isTapped, setTapped] = useState(false);
  const press = () => {
    setTapped(true);
    onTap("first");
  };
  const becomes = (name: Change) => isTapped && change === name;
  const place = { position: "fixed", left: 100, top: 100, width: 100, height: 50 } as const;
  return (
    <>
      <button type="button" style={{ ...place, width: 200 }} onClick={() => onTap("second")}>
        Second
      </button>
      {!becomes("goes") && (
        <button
          type="button"
          style={{ ...place, top: becomes("moves away") ? 300 : 100 }}
          onClick={press}
        >
          <span key={String(becomes("is drawn anew inside"))}>First</span>
        </button>
      )}
      {becomes("is covered") && (
        <button type="button" style={{ ...place, width: 200 }} onClick={() => onTap("cover")}>
          Cover
        </button>
      )}
    </>
  );
}

test.each<[Change, onSame: string[], beside: string[]]>([
  ["stays", ["first", "first"], ["first", "second"]],
  ["is drawn anew inside", ["first", "first"], ["first", "second"]],
  ["moves away", ["first"], ["first"]],
  ["is covered", ["first"], ["first"]],
  ["goes", ["first"], ["first"]],
])(
  "the second half of a double tap, after the first on a control that %s",
  async (change, same, beside) => {
    for (const [x, heard] of [
      [190, same],
      [210, beside],
    ] as const) {
      const onTap = vi.fn();
      const { unmount } = await render(
        <div className="own">
          <Pair change={change} onTap={onTap} />
        </div>,
      );
      await tap(190, 120);
      await vi.waitFor(() => expect(onTap).toHaveBeenCalledOnce());
      await tap(x, 120);
      await new Promise((resolve) => setTimeout(resolve, 100));
      expect(onTap.mock.calls.flat()).toEqual(heard);
      await unmount();
      // Or the browser would go on counting.
      await tap(20, 600);
    }
  },
);

test("what is not ours hears all taps as they are", async () => {
  const onTap = vi.fn();
  await render(<Pair change="goes" onTap={onTap} />);
  await tap(150, 120);
  await expect.element(page.getByText("First")).not.toBeInTheDocument();
  await tap(150, 120);
  await vi.waitFor(() => expect(onTap.mock.calls.flat()).toEqual(["first", "second"]));
});
