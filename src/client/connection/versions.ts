import type { Entrance } from "./Entrance.ts";

interface Version {
  readonly name: string;
  readonly version: string | number;
}

/**
 * Returns the versions of the client and the server, with labels in the user's language. Unknown versions are
 * left out.
 */
export function listVersionNumbers({ device, session, texts }: Entrance): readonly Version[] {
  const { apiVersion, engineVersion } = session.versions;
  const versions = [
    { name: texts.VERSION_MOBILE_APP, version: device.app.version },
    { name: texts.VERSION_MOBILE_BUILD, version: device.app.build },
    { name: texts.VERSION_SERVER, version: apiVersion },
    { name: texts.VERSION_ENGINE, version: engineVersion },
  ];
  return versions.flatMap(({ name, version }) => (version === undefined ? [] : { name, version }));
}
