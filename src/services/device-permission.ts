/** Nothing where the browser doesn't tell, as Firefox didn't for years. */
export async function devicePermission(
  device: 'camera' | 'microphone',
): Promise<PermissionStatus | undefined> {
  try {
    return await navigator.permissions.query({ name: device });
  } catch {
    return undefined;
  }
}
