/**
 * Describes the service's health as one constant answer; the literal type of project_type lets no
 * other value compile.
 */
export interface HealthResponse {
  ok: boolean;
  service: string;
  project_type: 'backend-service';
  healthcheck: string;
}

export function getHealthStatus(): HealthResponse {
  return {
    ok: true,
    service: 'backend-ts-node-api',
    project_type: 'backend-service',
    healthcheck: '/health',
  };
}
