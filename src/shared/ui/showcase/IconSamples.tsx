import { Icon } from "../Icon.tsx";

const names = Object.keys(import.meta.glob("../icons/*.svg")).map((path) => path.slice(9));

export function IconSamples() {
  return (
    <div className="showcase-row">
      {names
        .filter((name) => !name.includes("logo"))
        .map((name) => (
          <span key={name} title={name}>
            <Icon src={name} />
          </span>
        ))}
    </div>
  );
}
