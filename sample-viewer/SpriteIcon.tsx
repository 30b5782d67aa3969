/** An icon from the SVG file that the page and the embedded views share. */
export function SpriteIcon({ name }: { name: string }) {
  return (
    <svg className="viewer-icon" aria-hidden="true">
      <use href={`./resources/images/sprite.svg#${name}`} />
    </svg>
  );
}
