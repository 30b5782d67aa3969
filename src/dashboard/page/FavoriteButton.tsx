import { observer } from "mobx-react-lite";
import type { App } from "../../app/App.ts";
import { IconButton } from "../../ui/Icon.tsx";
import { NEW_DASHBOARD_ID } from "../references.ts";
import "./favorite-button.css";

/** Marks the open dashboard as a favourite. It changes only when the server has agreed. */
export const FavoriteButton = observer(function FavoriteButton({ app }: { app: App }) {
  const { own } = app.catalogue;
  const id = app.dashboards.current?.description.id;
  if (id === undefined || id === NEW_DASHBOARD_ID) return null;
  const isFavorite = own.isFavorite(id);
  return (
    <IconButton
      className="favorite-button"
      data-item-id="favoriteButton"
      src="favb.svg"
      label={app.texts.MARK_FAVORITE}
      iconClassName={isFavorite ? "orvane-unfavorite-icon" : "orvane-favorites-icon"}
      aria-pressed={isFavorite}
      onPress={() => void own.toggleFavorite(id)}
    />
  );
});
