import { IconButton } from "../Icon.tsx";
import { useTexts } from "../TextsContext.tsx";

type Props = { itemId: string; onPress: () => void };

/** Leads back, at the start of a header. */
export function BackButton({ itemId, onPress }: Props) {
  return (
    <IconButton
      className="back-button"
      data-item-id={itemId}
      src="backg.svg"
      label={useTexts().BACK}
      onPress={onPress}
    />
  );
}
