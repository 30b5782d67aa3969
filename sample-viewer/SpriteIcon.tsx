/** An icon from the file that the page and the views share. */
export function SpriteIcon({ name }: { name: string }) {
  return (
    <svg className="viewer-icon" aria-hidden="true">
      <use href={`./resources/images/sprite.svg#${name}`} />
    </svg>
  );
}
