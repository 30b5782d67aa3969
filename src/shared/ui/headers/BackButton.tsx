import { IconButton } from "../Icon.tsx";
import { ignoreSecondClick } from "../input/taps.ts";
import { useTexts } from "../TextsContext.tsx";

type Props = { itemId: string; onPress: () => void };

/**
 * The back button at the start of a header. A double tap goes back only one step. Otherwise, its second half
 * could hit the back button of the previous page, or a mask while that page loads.
 */
export function BackButton({ itemId, onPress }: Props) {
  return (
    <IconButton
      className="back-button"
      data-item-id={itemId}
      src="backg.svg"
      label={useTexts().BACK}
      onPress={ignoreSecondClick(onPress)}
    />
  );
}
