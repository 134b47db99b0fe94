//! JSON, read and written.

use std::fmt::{self, Display, Formatter, Write};
use std::iter::Peekable;
use std::path::Path;
use std::str::Chars;

#[derive(Clone, Debug, PartialEq)]
pub enum Json {
    Null,
    Bool(bool),
    Number(f64),
    Text(String),
    List(Vec<Json>),
    Object(Vec<(String, Json)>),
}

/// `object! { "ok": true, "name": name }`
#[macro_export]
macro_rules! object {
    ($($key:literal: $value:expr),* $(,)?) => {
        $crate::json::Json::Object(vec![$(($key.to_string(), $crate::json::Json::from($value))),*])
    };
}

impl Json {
    pub fn parse(text: &str) -> Option<Json> {
        let mut reader = Reader(text.chars().peekable());
        let value = reader.value(0)?;
        reader.peek().is_none().then_some(value)
    }

    /// A member of an object; null when there is none.
    pub fn get(&self, key: &str) -> &Json {
        match self {
            Json::Object(members) => members.iter().find(|(name, _)| name == key).map(|(_, value)| value),
            _ => None,
        }
        .unwrap_or(&Json::Null)
    }

    pub fn text(&self) -> &str {
        match self {
            Json::Text(text) => text,
            _ => "",
        }
    }

    pub fn items(&self) -> &[Json] {
        match self {
            Json::List(items) => items,
            _ => &[],
        }
    }
}

macro_rules! conversions {
    ($($from:ty => $convert:expr),* $(,)?) => {
        $(impl From<$from> for Json {
            fn from(value: $from) -> Json {
                ($convert)(value)
            }
        })*
    };
}

conversions! {
    bool => Json::Bool,
    f64 => Json::Number,
    i64 => |number| Json::Number(number as f64),
    u64 => |number| Json::Number(number as f64),
    usize => |number| Json::Number(number as f64),
    String => Json::Text,
    &str => |text: &str| Json::Text(text.into()),
    &Path => |path: &Path| Json::Text(path.to_string_lossy().into()),
    Vec<Json> => Json::List,
}

impl<T: Into<Json>> From<Option<T>> for Json {
    fn from(value: Option<T>) -> Json {
        value.map_or(Json::Null, Into::into)
    }
}

impl Display for Json {
    fn fmt(&self, out: &mut Formatter) -> fmt::Result {
        let comma = |index| if index == 0 { "" } else { "," };
        match self {
            Json::Bool(value) => write!(out, "{value}"),
            Json::Number(value) if value.is_finite() => write!(out, "{value}"),
            Json::Null | Json::Number(_) => out.write_str("null"),
            Json::Text(text) => write_text(out, text),
            Json::List(items) => {
                out.write_char('[')?;
                for (index, item) in items.iter().enumerate() {
                    write!(out, "{}{item}", comma(index))?;
                }
                out.write_char(']')
            }
            Json::Object(members) => {
                out.write_char('{')?;
                for (index, (name, value)) in members.iter().enumerate() {
                    out.write_str(comma(index))?;
                    write_text(out, name)?;
                    write!(out, ":{value}")?;
                }
                out.write_char('}')
            }
        }
    }
}

fn write_text(out: &mut Formatter, text: &str) -> fmt::Result {
    out.write_char('"')?;
    for c in text.chars() {
        match c {
            '"' | '\\' => write!(out, "\\{c}")?,
            '\0'..='\x1f' => write!(out, "\\u{:04x}", c as u32)?,
            _ => out.write_char(c)?,
        }
    }
    out.write_char('"')
}

/// Deeper nesting would only serve to exhaust the stack.
const MAX_DEPTH: usize = 64;

struct Reader<'a>(Peekable<Chars<'a>>);

impl Reader<'_> {
    fn value(&mut self, depth: usize) -> Option<Json> {
        if depth > MAX_DEPTH {
            return None;
        }
        match self.peek()? {
            '"' => self.text().map(Json::Text),
            '[' => self.sequence(']', |reader| reader.value(depth + 1)).map(Json::List),
            '{' => self.sequence('}', |reader| reader.member(depth + 1)).map(Json::Object),
            _ => self.word(),
        }
    }

    fn sequence<T>(&mut self, end: char, item: impl Fn(&mut Self) -> Option<T>) -> Option<Vec<T>> {
        self.0.next();
        let mut items = Vec::new();
        while self.take(end).is_none() {
            if !items.is_empty() {
                self.take(',')?;
            }
            items.push(item(self)?);
        }
        Some(items)
    }

    fn member(&mut self, depth: usize) -> Option<(String, Json)> {
        let name = self.text()?;
        self.take(':')?;
        Some((name, self.value(depth)?))
    }

    fn word(&mut self) -> Option<Json> {
        let is_part = |c: &char| c.is_ascii_alphanumeric() || "+-.".contains(*c);
        let word: String = std::iter::from_fn(|| self.0.next_if(is_part)).collect();
        match word.as_str() {
            "null" => Some(Json::Null),
            "true" | "false" => Some(Json::Bool(word == "true")),
            number => number.parse().ok().map(Json::Number),
        }
    }

    /// Gathered as UTF-16, in which a pair of escapes joins by itself.
    fn text(&mut self) -> Option<String> {
        self.take('"')?;
        let mut units = Vec::new();
        loop {
            match self.0.next()? {
                '"' => return Some(String::from_utf16_lossy(&units)),
                '\\' => units.push(self.escape()?),
                c => units.extend_from_slice(c.encode_utf16(&mut [0; 2])),
            }
        }
    }

    fn escape(&mut self) -> Option<u16> {
        Some(match self.0.next()? {
            'u' => u16::from_str_radix(&self.0.by_ref().take(4).collect::<String>(), 16).ok()?,
            'b' => 0x08,
            't' => 0x09,
            'n' => 0x0a,
            'f' => 0x0c,
            'r' => 0x0d,
            c @ ('"' | '\\' | '/') => c as u16,
            _ => return None,
        })
    }

    fn take(&mut self, wanted: char) -> Option<char> {
        self.peek()?;
        self.0.next_if_eq(&wanted)
    }

    /// The next character that is no blank.
    fn peek(&mut self) -> Option<char> {
        while self.0.next_if(char::is_ascii_whitespace).is_some() {}
        self.0.peek().copied()
    }
}
