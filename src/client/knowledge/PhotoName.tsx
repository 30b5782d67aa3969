import { Icon } from "../../shared/ui/Icon.tsx";
import "./photo-name.css";

export function PhotoName({ photo }: { photo: File | undefined }) {
  if (!photo) return null;
  return (
    <p className="photo-name">
      <Icon src="image.svg" />
      <span>{photo.name}</span>
    </p>
  );
}
