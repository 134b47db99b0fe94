//! A web server that can only be read from.

use crate::json::Json;
use std::io::{self, BufRead, BufReader, Read, Write};
use std::net::{TcpListener, TcpStream};
use std::thread;
use std::time::Duration;

const WORKERS: usize = 4;
const MAX_REQUEST_BYTES: u64 = 8192;
const PATIENCE: Duration = Duration::from_secs(3);

pub enum Content {
    Json(Json),
    Page(&'static str),
}

/// Answers GET requests with what `find` has for their path, for as long as the program runs.
pub fn serve(address: &str, find: impl Fn(&str) -> Option<Content> + Sync) -> io::Result<()> {
    let listener = TcpListener::bind(address)?;
    println!("Listening on {}", listener.local_addr()?);
    thread::scope(|scope| {
        for _ in 0..WORKERS {
            scope.spawn(|| {
                for client in listener.incoming().flatten() {
                    // A client that has gone needs no answer.
                    let _ = answer(&client, &find);
                }
            });
        }
    });
    Ok(())
}

fn answer(mut client: &TcpStream, find: impl Fn(&str) -> Option<Content>) -> io::Result<()> {
    client.set_read_timeout(Some(PATIENCE))?;
    client.set_write_timeout(Some(PATIENCE))?;
    let request = request_line(client)?;
    let (status, kind, body) = match request.strip_prefix("GET ") {
        None => ("405 Method Not Allowed", "text/plain", "This port only reads.".into()),
        Some(rest) => match rest.split([' ', '?']).next().and_then(find) {
            Some(Content::Json(value)) => ("200 OK", "application/json", value.to_string()),
            Some(Content::Page(html)) => ("200 OK", "text/html", html.into()),
            None => ("404 Not Found", "text/plain", "Not found.".into()),
        },
    };
    let headers = format!("Content-Type: {kind}; charset=utf-8\r\nContent-Length: {}", body.len());
    client.write_all(format!("HTTP/1.1 {status}\r\n{headers}\r\nConnection: close\r\n\r\n{body}").as_bytes())
}

/// The headers are read too: closing a connection with unread input resets it, and the answer is lost.
fn request_line(client: &TcpStream) -> io::Result<String> {
    let mut lines = BufReader::new(client.take(MAX_REQUEST_BYTES)).lines();
    let first = lines.next().transpose()?.unwrap_or_default();
    while !lines.next().transpose()?.unwrap_or_default().is_empty() {}
    Ok(first)
}
