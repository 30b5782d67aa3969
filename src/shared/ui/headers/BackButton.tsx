import { IconButton } from "../Icon.tsx";
import { ignoreSecondHalf } from "../input/taps.ts";
import { useTexts } from "../TextsContext.tsx";

type Props = { itemId: string; onPress: () => void };

/**
 * Leads back, at the start of a header. A double tap leads one step: its second half may hit the Back of
 * the next page, or a mask while that loads.
 */
export function BackButton({ itemId, onPress }: Props) {
  return (
    <IconButton
      className="back-button"
      data-item-id={itemId}
      src="backg.svg"
      label={useTexts().BACK}
      onPress={ignoreSecondHalf(onPress)}
    />
  );
}
