import GO_SERVICE from '../../../../resources/starters/go-service/main.go?raw';

/** The first source of a service in Go, which answers under its own name whether it is well. */
export function buildGoApiStarterMain(serviceId: string): string {
  return GO_SERVICE.replace('"SERVICE_ID"', () => JSON.stringify(serviceId));
}
