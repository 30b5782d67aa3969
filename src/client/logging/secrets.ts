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
const SECRET_IN_LINK = new RegExp(
  `(${SECRET_NAMES.join("|")})(=|%3D)(?:(?!%26)[^&#\\s"'<>])+`,
  "gi",
);

export function isSecret(name: string): boolean {
  return SECRET_NAMES.includes(name.toLowerCase());
}

/** Blots out the secrets that stand in the query of a link. */
export function redactLinks(text: string): string {
  return text.replace(SECRET_IN_LINK, "$1$2{redacted}");
}
