/** In lower case: what must never be in the log, by the name under which it travels. */
const SECRET_NAMES = [
  "password",
  "newpassword",
  "otp",
  "instanceid",
  "federateduserinfo",
  "singlesignonparams",
  "shareddashboard",
  "shareddashboardfile",
  "sharedurlid",
];
/** Links also stand in other links, and in JSON, which may write these signs as escapes. */
const EQUALS = "(?:=|%(?:25)*3D|\\\\u003d)";
const VALUE = "(?:(?!%(?:25)*26|\\\\u0026)[^&#\\s\"'<>])+";
/** Finds the sign first and then looks back for the name, which is far quicker on long texts. */
const SECRET_IN_LINK = new RegExp(
  `(${EQUALS})(?<=(?:${SECRET_NAMES.join("|")})${EQUALS})${VALUE}`,
  "gi",
);

export function isSecret(name: string): boolean {
  return SECRET_NAMES.includes(name.toLowerCase());
}

/** Blots out the secrets that stand in the query of a link. */
export function redactLinks(text: string): string {
  return text.replace(SECRET_IN_LINK, "$1{redacted}");
}
